#pragma once

#include "coordinates/DeformationRecords.h"

namespace JqAlgorithm {

/// The earth radius of both terms, unless a caller has an ellipsoid of its own.
inline constexpr double DeformationEarthRadius = 6378137.0;

/// Δ₁ = y²/2R² and Δ₂ = −(H − H0)/R in cm/km; `yOffset` is the easting from the central meridian.
JqDomain::ProjectionDeformation
ComputeProjectionDeformation(double yOffset, double height, double projectionHeight, double radius);

/// The same for a point of a plane that `MakeGaussProjectionSettings` describes.
JqDomain::ProjectionDeformation DeformationOnPlane(const JqDomain::UCoordinatePoint& point,
                                                   double projectionHeight);

} // namespace JqAlgorithm
