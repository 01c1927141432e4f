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
    : QGroupBox("度分秒转换", parent), m_typedFormat(MakeAngleFormatBox(AngleFormat::Decimal)),
      m_resultFormat(MakeAngleFormatBox(AngleFormat::Colons))
{
    auto* between = new QLabel("-->");
    between->setAlignment(Qt::AlignCenter);
    auto* fields = Grid({{"格式:", Grow(m_typedFormat), between, Grow(m_resultFormat)}});
    const auto addRow = [&](const char* label, const char* value, char hemisphere) {
        auto* typed = new QLineEdit(value);
        typed->setInputMethodHints(Qt::ImhPreferNumbers);
        auto* convert = new QPushButton("-->");
        auto* result = new QLineEdit;
        convert->setFixedWidth(48);
        result->setReadOnly(true);
        const int line = fields->rowCount();
        int place = 0;
        for (auto* widget :
             std::initializer_list<QWidget*>{new QLabel(label), typed, convert, result})
            fields->addWidget(widget, line, place++);
        connect(convert, &QPushButton::clicked, this,
                [=, this] { ConvertDmsRow(*typed, *result, hemisphere); });
        connect(typed, &QLineEdit::textChanged, result, &QLineEdit::clear);
        for (const auto* format : {m_typedFormat, m_resultFormat})
            connect(format, &QComboBox::currentIndexChanged, result, &QLineEdit::clear);
    };
    addRow("经度E:", "090.50000000", 'E');
    addRow("纬度N:", "030.50000000", 'N');
    setLayout(Padded(fields, 12, 8));
}

void AngleConverterGroup::ConvertDmsRow(const QLineEdit& typed, QLineEdit& result,
                                        char hemisphere) const
{
    double degrees = 0;
    const bool read =
        ParseAngle(ToUtf8StdString(typed.text()), m_typedFormat->currentIndex(), degrees);
    result.setText(
        read ? ToQString(FormatAngle(degrees, m_resultFormat->currentIndex(), hemisphere)) : "");
}

} // namespace Pelorin
