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

/// Writes the tile with its vertices and paging spheres moved; all else stays. Throws the user's
/// text and then leaves the target as it was. Any thread may call.
void ConvertOsgbTile(const std::string& source, const std::string& target,
                     const OsgbTileMove& move);

} // namespace DeVozIO
