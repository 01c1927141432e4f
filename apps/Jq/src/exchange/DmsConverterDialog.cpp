#include "exchange/DmsConverterDialog.h"

#include "forms/AngleFormatBox.h"
#include "forms/Layouts.h"
#include "text/AngleText.h"
#include "text/Utf8.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace Jq {

using namespace JqShared;
using namespace RoVuzizUi;

DmsConverterDialog::Side::Side(int format, bool readOnly)
    : notation(MakeAngleFormatBox(format)), longitude(new QLineEdit), latitude(new QLineEdit)
{
    for (QLineEdit* field : {longitude, latitude}) {
        field->setReadOnly(readOnly);
        field->setInputMethodHints(Qt::ImhPreferNumbers);
        field->setMinimumWidth(field->fontMetrics().horizontalAdvance("-120.000000000000000") + 16);
    }
}

DmsConverterDialog::DmsConverterDialog(QWidget* parent)
    : QDialog(parent), m_left(AngleFormat::Decimal, false), m_right(AngleFormat::Colons, true)
{
    setWindowTitle("度分秒转换");
    m_left.longitude->setText("090.50000000");
    m_left.latitude->setText("030.50000000");
    auto* arrows = new QLabel("<--->");
    arrows->setAlignment(Qt::AlignCenter);
    auto* toRight = new QPushButton("-->");
    auto* toLeft = new QPushButton("<--");
    auto* layout = Padded(Grid({
                              {"格 式:", Grow(m_left.notation), arrows, Grow(m_right.notation)},
                              {"经度E:", m_left.longitude, toRight, m_right.longitude},
                              {"纬度N:", m_left.latitude, toLeft, m_right.latitude},
                          }),
                          12, 8);
    layout->setVerticalSpacing(12);
    setLayout(layout);
    setFixedSize(sizeHint().expandedTo({420, 150}));
    connect(toRight, &QPushButton::clicked, this, &DmsConverterDialog::onConvertLeftToRight);
    connect(toLeft, &QPushButton::clicked, this, &DmsConverterDialog::onConvertRightToLeft);

    // A result must not stand beside another input, or under another notation.
    const auto clearResult = [this] {
        m_right.longitude->clear();
        m_right.latitude->clear();
    };
    connect(m_left.longitude, &QLineEdit::textEdited, this, clearResult);
    connect(m_left.latitude, &QLineEdit::textEdited, this, clearResult);
    connect(m_right.notation, &QComboBox::currentIndexChanged, this, clearResult);
}

void DmsConverterDialog::convert(const Side& from, const Side& to)
{
    const int source = from.notation->currentIndex(), target = to.notation->currentIndex();
    double latitude = 0, longitude = 0;
    const bool reads = ParseAngle(from.latitude->text().toStdString(), source, latitude) &&
                       ParseAngle(from.longitude->text().toStdString(), source, longitude);
    to.latitude->setText(reads ? ToQString(FormatAngle(latitude, target, 'N')) : QString());
    to.longitude->setText(reads ? ToQString(FormatAngle(longitude, target, 'E')) : QString());
}

} // namespace Jq
