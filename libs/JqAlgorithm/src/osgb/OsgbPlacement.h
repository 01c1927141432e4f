#pragma once

#include "coordinates/T47Records.h"
#include "osgb/ObliqueIndexData.h"

#include <functional>
#include <optional>

namespace JqAlgorithm {

/// East, north and height of an SRSOrigin. East comes first in it, unless only the first value is
/// of a northing's size, 1,000 to 10,000 km: some datasets are written the surveyor's way round.
JqDomain::CoordinatePoint OriginEastFirst(const JqDomain::CoordinatePoint& origin);

/// Longitude, latitude and height of a point of the model's plane (east, north, height), if it has
/// such a place. May throw when it hasn't.
using PlaneToGlobe =
    std::function<std::optional<JqDomain::CoordinatePoint>(const JqDomain::CoordinatePoint& point)>;

/// Turns and stretches a model as its plane lies around the origin, whose place `insert` has: away
/// from a plane's meridian its north isn't the true one. Changes nothing where there is no place.
void AlignWithPlane(const JqDomain::CoordinatePoint& origin, const PlaneToGlobe& toGlobe,
                    JqDomain::OsgbInsertTransform& insert);

/// Takes a model forward through the set and onto the ellipsoid. An origin that the set can't
/// transform stays in `translation` as it is. Never throws.
JqDomain::OsgbInsertTransform ComputeOsgbInsertTransform(const JqDomain::T47ParameterSet& set,
                                                         const JqDomain::CoordinatePoint& origin);

} // namespace JqAlgorithm
