#pragma once

#include "CoordinatePoint.h"
#include "coordinates/T47PointChain.h"

namespace DeVozIO {

/// How vertices get from one dataset's origin and plane to another's.
struct OsgbTileMove {
    const JqAlgorithm::T47PointChain& chain;
    JqDomain::CoordinatePoint sourceOrigin;
    JqDomain::CoordinatePoint targetOrigin;
};

/// The tile's bytes with its vertices and paging spheres moved; all else stays. Throws the user's
/// text for a damaged one. Any thread may call.
std::string ConvertOsgbTile(const std::string& source, const OsgbTileMove& move);

} // namespace DeVozIO
