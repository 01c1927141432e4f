#pragma once

#include "coordinates/T47Records.h"
#include "osgb/ObliqueIndexData.h"

namespace JqAlgorithm {

/// East, north and height of an SRSOrigin. East comes first in it, unless only the first value is
/// of a northing's size, 1,000 to 10,000 km: some datasets are written the surveyor's way round.
JqDomain::CoordinatePoint OriginEastFirst(const JqDomain::CoordinatePoint& origin);

/// Takes a model forward through the set and onto the ellipsoid. An origin that the set can't
/// transform stays in `translation` as it is. Never throws.
JqDomain::OsgbInsertTransform ComputeOsgbInsertTransform(const JqDomain::T47ParameterSet& set,
                                                         const JqDomain::CoordinatePoint& origin);

} // namespace JqAlgorithm
