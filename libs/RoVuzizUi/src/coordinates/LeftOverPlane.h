#pragma once

#include "coordinates/CoordinateContext.h"
#include "coordinates/ParameterChoice.h"

namespace RoVuzizUi {

/// After a fit: the panel's meridian and height belong to the points for which they were typed, or
/// to the set with which they came. No residual tells when these are another site's, so a red line
/// names what neither the points nor the set `before` the fit confirm.
void NameLeftOverPlane(const CoordinateContext& context, const JqAlgorithm::KnownParameters& before,
                       const std::vector<JqDomain::T47ControlPoint>& points,
                       const JqDomain::T47CalculationResult& fit);

} // namespace RoVuzizUi
