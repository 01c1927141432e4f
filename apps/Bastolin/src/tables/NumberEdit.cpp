#include "tables/NumberEdit.h"

#include "tables/GnssTexts.h"

#include <QLineEdit>

#include <cmath>

namespace DuVazuVa {
namespace {

constexpr char NumberProperty[] = "gnssOriginalNumber";
constexpr char TextProperty[] = "gnssOriginalText";

} // namespace

void SetNumberText(QLineEdit* edit, double value, int decimals)
{
    SetNumberText(edit, value, FormatNumberText(value, decimals));
}

void SetNumberText(QLineEdit* edit, double value, const QString& text)
{
    edit->setProperty(NumberProperty, value); // first: a slot of textChanged may read it
    edit->setProperty(TextProperty, text);
    edit->setText(text);
}

void ClearNumberText(QLineEdit* edit)
{
    edit->setProperty(NumberProperty, {});
    edit->setProperty(TextProperty, {});
    edit->clear();
}

double ReadNumericEdit(const QLineEdit* edit, bool* ok)
{
    const QVariant original = edit->property(NumberProperty);
    const bool untouched =
        original.isValid() && edit->text() == edit->property(TextProperty).toString();
    bool parsed = true;
    const double value = untouched ? original.toDouble() : edit->text().trimmed().toDouble(&parsed);
    if (ok)
        *ok = parsed && std::isfinite(value);
    return value;
}

} // namespace DuVazuVa
