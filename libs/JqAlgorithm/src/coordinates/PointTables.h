#pragma once

#include "coordinates/PointTableRecords.h"

// Tables of points as texts: a row is a name and three values. Large tables are worked on by all
// threads and in place, so move them in.
namespace JqAlgorithm {

struct PointReading {
    JqDomain::UCoordinatePoint point{};
    int unreadable = -1; ///< the first value that doesn't read: 0 to 2

    explicit operator bool() const { return unreadable < 0; }
};

/// Reads three cells from `firstColumn` on. A cell that the row lacks is empty.
PointReading ReadPoint(const JqDomain::TextRow& row, std::size_t firstColumn,
                       const JqDomain::PointNotation& notation);

/// Asks the user for a valid value, by its caption.
std::string UnreadableValueMessage(JqDomain::CoordinateKind kind, int value);

/// Lengths to 0.1 mm, angles to about 0.01 mm as decimals and 0.3 mm otherwise.
JqDomain::TextRow FormatPoint(const JqDomain::UCoordinatePoint& point,
                              JqDomain::CoordinateKind kind,
                              JqDomain::AngleStyle style = JqDomain::AngleStyle::Decimal);

/// The rows with a name and a readable point, cut to four cells that stay as they were written:
/// their kind may still be corrected. Either all points have heights or none.
JqDomain::SelectedRows SelectCalculationPoints(JqDomain::TextRows cells,
                                               JqDomain::PointNotation notation);

/// The rows with a name and two readable points.
JqDomain::SelectedRows SelectControlPointPairs(JqDomain::TextRows cells,
                                               const JqDomain::PointNotation& source,
                                               const JqDomain::PointNotation& target);

/// A row that fails doesn't affect the others. Where no row has a height, only the other two values
/// are converted.
JqDomain::PointTableResult ConvertPointRows(const JqDomain::PointTableRequest& request,
                                            JqDomain::TextRows rows);

} // namespace JqAlgorithm
