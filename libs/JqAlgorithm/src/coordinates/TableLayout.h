#pragma once

#include "coordinates/CoordinateRecords.h"
#include "tables/TableRecords.h"

#include <optional>

// Tables of points come from instruments, office programs and people, with all sorts of columns.
namespace JqAlgorithm {

/// Brings the columns into the order that every reader of points expects: the name, then north,
/// east and height, or latitude, longitude and height, maybe those of a second place, then the
/// rest. Of two places, one of the `wanted` kind comes first. Where nothing else tells, files of
/// mapping programs have east before north. Columns that can't belong to a point go, and so do
/// units, wide digits and odd signs in the coordinates. Throws the user's text when a table can't
/// be read.
JqDomain::TableNotes
ArrangePointTable(JqDomain::TextRows& rows,
                  std::optional<JqDomain::CoordinateKind> wanted = std::nullopt,
                  bool isFromMapping = false);

/// Whether the points have latitudes and longitudes. A site's own small numbers are none.
bool HoldsDegrees(const JqDomain::TextRows& rows);

/// Whether two neighbouring columns can only have eastings or longitudes first, as China's are.
bool HasEastFirst(const JqDomain::TextRows& rows, std::size_t column);

/// How many titles, notes and captions stand above its points.
std::size_t CountCaptionRows(const JqDomain::TextRows& rows);

/// Whether a later row is meant to be a point, though its values may not read. Notes aren't.
bool HoldsPoint(const JqDomain::TextRow& row);

} // namespace JqAlgorithm
