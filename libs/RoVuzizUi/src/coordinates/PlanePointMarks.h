#pragma once

#include <QStyleOptionViewItem>

// How a table shows the points of the chosen projection plane. For delegates.
namespace RoVuzizUi {

/// What a point does in a tie by one point and one direction.
enum class TieRole { None = 0, Base = 1, Direction = 2 };

/// Blue, and deeper for a point with a role.
void ColorPlanePoint(QStyleOptionViewItem& cell, TieRole role, bool dark);

/// Amber, since the usual blue would not stand out among such rows.
void ColorPlaneSelection(QStyleOptionViewItem& cell, bool dark);

/// Bold and red, also when selected: a deformation beyond the limit.
void ColorOverLimit(QStyleOptionViewItem& cell, bool dark);

/// The bar at the left edge of a point's name.
void PaintPlanePointBar(QPainter& painter, const QRect& cell, TieRole role);

} // namespace RoVuzizUi
