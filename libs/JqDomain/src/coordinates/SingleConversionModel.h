#pragma once

#include "coordinates/CoordinateRecords.h"

namespace JqDomain {

/// The plane and height fit that the settings' model and height anomaly leave in force.
PlaneFitParameters EffectiveFit(const GaussProjectionSettings& settings);

/// The same conversion of latitudes and longitudes on `source` as one of the models that every
/// program applies; a height anomaly becomes a constant height fit. The result is in the combined
/// form when it takes both a change of datum or ellipsoid and a fit.
GaussProjectionSettings ReduceToSingleModel(GaussProjectionSettings settings,
                                            const EllipsoidParameters& source);

} // namespace JqDomain
