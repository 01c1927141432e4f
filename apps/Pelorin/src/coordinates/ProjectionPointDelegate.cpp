#include "coordinates/ProjectionPointDelegate.h"

#include "theme/SuiteTheme.h"

#include <QPainter>

namespace Pelorin {
namespace {

TieRole roleOf(const QModelIndex& index)
{
    return TieRole(index.siblingAtColumn(0).data(SegmentPointRole).toInt());
}

bool isMarked(const QModelIndex& index)
{
    return roleOf(index) != TieRole::None ||
           index.siblingAtColumn(0).data(SegmentMemberRole).toBool();
}

} // namespace

void ProjectionPointDelegate::initStyleOption(QStyleOptionViewItem* option,
                                              const QModelIndex& index) const
{
    PointTableDelegate::initStyleOption(option, index);
    const bool dark = RoVuzizUi::isDarkPalette(option->palette);
    const bool overLimit = option->backgroundBrush.color() == OverLimitColor;
    if (isMarked(index))
        RoVuzizUi::colorPlanePoint(*option, roleOf(index), dark);
    else if (overLimit && dark)
        option->backgroundBrush = QColor(0x4d2626);
    RoVuzizUi::colorPlaneSelection(*option, dark);
    if (overLimit)
        RoVuzizUi::colorOverLimit(*option, dark);
    if (roleOf(index) != TieRole::None && index.column() == 0)
        option->font.setBold(true);
}

void ProjectionPointDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option,
                                    const QModelIndex& index) const
{
    PointTableDelegate::paint(painter, option, index);
    if (index.column() == 0 && isMarked(index))
        RoVuzizUi::paintPlanePointBar(*painter, option.rect, roleOf(index));
}

} // namespace Pelorin
