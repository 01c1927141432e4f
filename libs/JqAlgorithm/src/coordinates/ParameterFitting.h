#pragma once

#include "coordinates/CoordinateRecords.h"

#include <optional>
#include <span>

// Least-squares fits of conversion parameters, all points with equal weight. A fit gives nothing
// when its points are too few, or so placed that they don't determine it.
namespace JqAlgorithm {

struct PointPair {
    JqDomain::UCoordinatePoint source;
    JqDomain::UCoordinatePoint target;
};

/// How many values a `HeightFittingType` is fitted with.
int HeightTermCount(std::int32_t heightFittingType);

/// Four parameters and a height model of the given `HeightFittingType`, from plane coordinates.
std::optional<JqDomain::PlaneFitParameters> FitPlaneAndHeight(std::span<const PointPair> pairs,
                                                              std::int32_t heightFittingType);

/// The Bursa model, from geocentric coordinates.
std::optional<JqDomain::T47SevenParameters>
FitGeocentricSevenParameters(std::span<const PointPair> pairs);

} // namespace JqAlgorithm
