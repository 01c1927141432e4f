#pragma once

#include "coordinates/PlanePointMarks.h"
#include "coordinates/PointTable.h"

namespace Pelorin {

/// Data of a row's name cell: whether the point lies in the chosen segment, and its `TieRole`.
inline constexpr int SegmentMemberRole = Qt::UserRole + 72;
inline constexpr int SegmentPointRole = Qt::UserRole + 73;

using RoVuzizUi::TieRole;

/// Paints the chosen segment's points, its base and direction point, and values beyond the limit.
class ProjectionPointDelegate : public RoVuzizUi::PointTableDelegate {
public:
    using PointTableDelegate::PointTableDelegate;

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override;

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override;
};

} // namespace Pelorin
