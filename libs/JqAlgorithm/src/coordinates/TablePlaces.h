#pragma once

#include "coordinates/CoordinateRecords.h"
#include "coordinates/TableColumns.h"

#include <algorithm>

// Which columns of a table hold coordinates.
namespace JqAlgorithm {

/// A point's coordinates, as columns.
struct TablePlace {
    std::size_t north = 0, east = 0; ///< or latitude and longitude
    std::optional<std::size_t> height{};
    std::optional<JqDomain::CoordinateKind> kind{}; ///< where captions or values tell

    std::size_t first() const { return std::min(north, east); }
    std::size_t behind() const { return std::max(north, east) + 1; }
};

enum class Proof { None, NorthFirst, EastFirst };

/// What the values of two columns prove: lengths where one point does, as a list may mix a site's
/// grid with the country's, but numbers that look like degrees only where nearly all do.
Proof ProofOf(const TableColumns& columns, std::size_t first, std::size_t second);

/// Whether a whole number may be a code or a ring's number: two measured ones follow that vary
/// alike, as coordinates do and hardly an easting with its height. A number of the next one's size
/// is its northing.
bool MayBeCode(const TableColumns& columns, std::size_t i);

/// In the order of the table. Captions tell, unless the values prove them wrong; without captions
/// it is the usual order.
std::vector<TablePlace> FindPlaces(const TableColumns& columns);

} // namespace JqAlgorithm
