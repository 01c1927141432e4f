#include "coordinates/PlanePointMarks.h"

#include <QPainter>

namespace RoVuzizUi {

void ColorPlanePoint(QStyleOptionViewItem& cell, TieRole role, bool dark)
{
    cell.backgroundBrush = role == TieRole::None ? QColor(dark ? 0x254f76 : 0xb8d5f3)
                                                 : QColor(dark ? 0x28638a : 0x91c5ed);
    cell.palette.setColor(QPalette::Text, QColor(dark ? 0xf3f7fc : 0x102b46));
}

void ColorPlaneSelection(QStyleOptionViewItem& cell, bool dark)
{
    cell.palette.setColor(QPalette::Highlight, QColor(dark ? 0x684b14 : 0xfff0c2));
    cell.palette.setColor(QPalette::HighlightedText, QColor(dark ? 0xfff6da : 0x302400));
}

void ColorOverLimit(QStyleOptionViewItem& cell, bool dark)
{
    for (const auto colorRole : {QPalette::Text, QPalette::HighlightedText})
        cell.palette.setColor(colorRole, QColor(dark ? 0xff8585 : 0xc62828));
    cell.font.setBold(true);
}

void PaintPlanePointBar(QPainter& painter, const QRect& cell, TieRole role)
{
    const QRect bar(cell.left() + 1, cell.top() + 2, role == TieRole::None ? 3 : 5,
                    cell.height() - 4);
    painter.fillRect(bar, QColor(role == TieRole::Direction ? 0xc77800 : 0x1768ad));
}

} // namespace RoVuzizUi
