#include "coordinates/ProjectionPointDelegate.h"

#include <QPainter>

namespace Pelorin {
namespace {

int roleOf(const QModelIndex& index)
{
    return index.siblingAtColumn(0).data(SegmentPointRole).toInt();
}

bool isMarked(const QModelIndex& index)
{
    return roleOf(index) != NoRole || index.siblingAtColumn(0).data(SegmentMemberRole).toBool();
}

} // namespace

void ProjectionPointDelegate::initStyleOption(QStyleOptionViewItem* option,
                                              const QModelIndex& index) const
{
    PointTableDelegate::initStyleOption(option, index);
    const auto themed = [dark = isDark(*option)](const char* forLight, const char* forDark) {
        return QColor(dark ? forDark : forLight);
    };
    QPalette& palette = option->palette;
    const bool hasRole = roleOf(index) != NoRole;
    const bool overLimit = option->backgroundBrush.color() == OverLimitColor;
    if (isMarked(index)) {
        option->backgroundBrush =
            hasRole ? themed("#91c5ed", "#28638a") : themed("#b8d5f3", "#254f76");
        palette.setColor(QPalette::Text, themed("#102b46", "#f3f7fc"));
    } else if (overLimit) {
        option->backgroundBrush = themed("#ffc8c8", "#4d2626");
    }
    palette.setColor(QPalette::Highlight, themed("#fff0c2", "#684b14"));
    palette.setColor(QPalette::HighlightedText, themed("#302400", "#fff6da"));
    if (overLimit) {
        palette.setColor(QPalette::Text, themed("#c62828", "#ff8585"));
        palette.setColor(QPalette::HighlightedText, palette.color(QPalette::Text));
    }
    if (overLimit || (hasRole && index.column() == 0))
        option->font.setBold(true);
}

void ProjectionPointDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option,
                                    const QModelIndex& index) const
{
    PointTableDelegate::paint(painter, option, index);
    if (index.column() != 0 || !isMarked(index))
        return;
    QRect bar = option.rect.adjusted(1, 2, 0, -2);
    bar.setWidth(roleOf(index) == NoRole ? 3 : 5);
    painter->fillRect(bar, QColor(roleOf(index) == DirectionPoint ? "#c77800" : "#1768ad"));
}

} // namespace Pelorin
