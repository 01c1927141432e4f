#include "coordinates/ProjectionPointDelegate.h"

#include "coordinates/DeformationFields.h"
#include "theme/SuiteTheme.h"

#include <QPainter>

namespace Pelorin {
namespace {

TieRole RoleOf(const QModelIndex& index)
{
    return TieRole(index.siblingAtColumn(0).data(SegmentPointRole).toInt());
}

bool IsMarked(const QModelIndex& index)
{
    return RoleOf(index) != TieRole::None ||
           index.siblingAtColumn(0).data(SegmentMemberRole).toBool();
}

} // namespace

void ProjectionPointDelegate::initStyleOption(QStyleOptionViewItem* option,
                                              const QModelIndex& index) const
{
    PointTableDelegate::initStyleOption(option, index);
    const bool dark = RoVuzizUi::IsDarkPalette(option->palette);
    const bool overLimit = option->backgroundBrush.color() == RoVuzizUi::OverLimitColor;
    if (IsMarked(index))
        RoVuzizUi::ColorPlanePoint(*option, RoleOf(index), dark);
    else if (overLimit && dark)
        option->backgroundBrush = QColor(0x4d2626);
    RoVuzizUi::ColorPlaneSelection(*option, dark);
    if (overLimit)
        RoVuzizUi::ColorOverLimit(*option, dark);
    if (RoleOf(index) != TieRole::None && index.column() == 0)
        option->font.setBold(true);
}

void ProjectionPointDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option,
                                    const QModelIndex& index) const
{
    PointTableDelegate::paint(painter, option, index);
    if (index.column() == 0 && IsMarked(index))
        RoVuzizUi::PaintPlanePointBar(*painter, option.rect, RoleOf(index));
}

} // namespace Pelorin
