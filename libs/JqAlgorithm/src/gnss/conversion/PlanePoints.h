#pragma once

#include "gnss/ConversionRecords.h"
#include "gnss/Project.h"

// The points of the projection planes in their order along the line.
namespace JqAlgorithm::Gnss {

using PlanePoints = std::vector<JqDomain::Gnss::ProjectionPointRow>;

/// The rows that a computation with the project's planes would have, without its numbers. A point
/// in no plane has one row with plane number 0. Empty for a result that no computation would take.
PlanePoints BuildPlanePoints(const JqDomain::Gnss::Project& project,
                             const JqDomain::Gnss::AdjustmentResult& result);

/// One point, which may have a row on each of two planes.
struct PlanePoint {
    const JqDomain::Gnss::ProjectionPointRow* first = nullptr;
    const JqDomain::Gnss::ProjectionPointRow* onPlane = nullptr; // null: not on that plane
};

/// Each point once, in the order of the first rows. Points into `rows`.
std::vector<PlanePoint> GroupPlanePoints(const PlanePoints& rows, int planeNumber);

enum class PlanePointKey { Name, Latitude, Longitude, Height };

/// Each name once: as the rows stand, or sorted, equal values by their names.
std::vector<std::string> PlanePointNames(const PlanePoints& rows);
std::vector<std::string> SortedPlanePointNames(const PlanePoints& rows, PlanePointKey key,
                                               bool descending);

} // namespace JqAlgorithm::Gnss
