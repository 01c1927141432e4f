#include "coordinates/AngleConverterGroup.h"

#include "forms/AngleFormatBox.h"
#include "forms/Layouts.h"
#include "text/AngleText.h"
#include "text/Utf8.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace Pelorin {

using namespace JqShared;
using namespace RoVuzizUi;

AngleConverterGroup::AngleConverterGroup(QWidget* parent)
    : QGroupBox("度分秒转换", parent), m_leftFormat(MakeAngleFormatBox(AngleFormat::Decimal)),
      m_rightFormat(MakeAngleFormatBox(AngleFormat::Colons))
{
    auto* between = new QLabel("<-->");
    between->setAlignment(Qt::AlignCenter);
    auto* fields = Grid({{"格式:", Grow(m_leftFormat), between, Grow(m_rightFormat)}});
    const auto addRow = [&](const char* label, const char* value, const char* direction,
                            char hemisphere) {
        auto* left = new QLineEdit(value);
        auto* arrow = new QPushButton(direction);
        auto* right = new QLineEdit;
        arrow->setFixedWidth(48);
        right->setReadOnly(true);
        const int line = fields->rowCount();
        int place = 0;
        for (auto* widget : std::initializer_list<QWidget*>{new QLabel(label), left, arrow, right})
            fields->addWidget(widget, line, place++);
        connect(arrow, &QPushButton::clicked, this,
                [=, this] { ConvertDmsRow(*left, *right, *arrow, hemisphere); });
    };
    addRow("经度E:", "090.50000000", "-->", 'E');
    addRow("纬度N:", "030.50000000", "<--", 'N');
    setLayout(Padded(fields, 12, 8));
}

void AngleConverterGroup::ConvertDmsRow(QLineEdit& left, QLineEdit& right, QPushButton& arrow,
                                        char hemisphere) const
{
    const auto convert = [hemisphere](const QLineEdit& from, int fromFormat, QLineEdit& to,
                                      int toFormat) {
        double degrees = 0;
        const bool read = ParseAngle(ToUtf8StdString(from.text()), fromFormat, degrees);
        to.setText(read ? ToQString(FormatAngle(degrees, toFormat, hemisphere)) : QString());
    };
    const bool rightwards = arrow.text() == "-->";
    if (rightwards)
        convert(left, m_leftFormat->currentIndex(), right, m_rightFormat->currentIndex());
    else
        convert(right, m_rightFormat->currentIndex(), left, m_leftFormat->currentIndex());
    arrow.setText(rightwards ? "<--" : "-->");
}

} // namespace Pelorin
