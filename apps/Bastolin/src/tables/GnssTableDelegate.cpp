#include "tables/GnssTableDelegate.h"

#include "tables/AngleDisplay.h"
#include "theme/SuiteTheme.h"

#include <QTableWidget>

namespace DuVazuVa {
namespace {

QColor Brightened(const QColor& color)
{
    switch (color.rgb() & RGB_MASK) {
    case 0x555555:
        return QColor(0xb8b8b8);
    case 0x2d7a3e:
        return QColor(0x71c18a);
    case 0xac6500:
        return QColor(0xe7b65c);
    default:
        return color;
    }
}

} // namespace

void GnssThemeTableDelegate::initStyleOption(QStyleOptionViewItem* option,
                                             const QModelIndex& index) const
{
    QStyledItemDelegate::initStyleOption(option, index);
    option->displayAlignment = Qt::AlignCenter; // kept in half a million cells it costs time
    if (const auto* table = qobject_cast<QTableWidget*>(parent()))
        option->text = FormatAngleCell(table, index);

    QPalette& palette = option->palette;
    if (RoVuzizUi::IsDarkPalette(palette) && !index.data(Qt::BackgroundRole).isValid()) {
        const QColor color = palette.color(QPalette::Text);
        if (const QColor bright = Brightened(color); bright != color)
            palette.setColor(QPalette::Text, bright);
    }
}

} // namespace DuVazuVa
