#pragma once

#include "coordinates/T47Records.h"

namespace JqAlgorithm {

/// A sentence for the log when a `T47PointChain` takes the source to lie on the set's own plane,
/// and ordinary CGCS2000 coordinates on that meridian would be misplaced. Else empty. Never throws.
std::string SourcePlaneWarning(const JqDomain::T47ParameterSet& set, double sourceCentralMeridian);

} // namespace JqAlgorithm
