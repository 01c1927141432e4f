#pragma once

#include "tables/TableRecords.h"

// Tables of points come from instruments, office programs and people, with all sorts of columns.
namespace JqAlgorithm {

/// Brings the columns into the order that every reader of points expects: the name, then the
/// coordinates, then the rest. The values tell which column holds what, whatever stands above them.
/// Running numbers, codes and empty columns before the coordinates go, and so do units, wide digits
/// and odd signs in the coordinates. Throws the user's text when there are coordinates without
/// names.
void ArrangePointTable(JqDomain::TextRows& rows);

/// Whether the points have latitudes and longitudes. A site's own small numbers are none.
bool HoldsDegrees(const JqDomain::TextRows& rows);

/// Whether two neighbouring columns have eastings or longitudes first, as China's are.
bool HasEastFirst(const JqDomain::TextRows& rows, std::size_t column);

/// How many titles, notes and captions stand above its points.
std::size_t CountCaptionRows(const JqDomain::TextRows& rows);

/// Whether a later row is meant to be a point, though its values may not read. Notes aren't.
bool HoldsPoint(const JqDomain::TextRow& row);

} // namespace JqAlgorithm
