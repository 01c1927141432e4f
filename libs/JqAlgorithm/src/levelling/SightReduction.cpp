#include "levelling/SightReduction.h"

#include "text/AngleText.h"

#include <cmath>
#include <numbers>

namespace JqAlgorithm {

using namespace JqDomain;
using JqShared::PackedDmsToDegrees;

ReducedSight ComputeTriangleHeight(double packedZenith, double slopeDistance,
                                   const TriangleHeightCorrection& correction)
{
    const double elevationRad = (90 - PackedDmsToDegrees(packedZenith)) * std::numbers::pi / 180;
    const double distance = slopeDistance * std::cos(elevationRad);
    return {distance,
            slopeDistance * std::sin(elevationRad) + CurvatureAndRefraction(distance, correction)};
}

double CurvatureAndRefraction(double horizontalDistance, const TriangleHeightCorrection& correction)
{
    if (!correction.applyCurvatureRefraction || correction.earthRadius <= 0)
        return 0;
    return (1 - correction.refractionCoefficient) * horizontalDistance * horizontalDistance /
           (2 * correction.earthRadius);
}

FacePair CombineFaces(double packedLeft, double packedRight)
{
    const double left = PackedDmsToDegrees(packedLeft);
    const double twoI = left + PackedDmsToDegrees(packedRight) - 360;
    // To a millionth of a second, so that a value right on a limit doesn't exceed it by noise.
    return {left - twoI / 2, std::round(twoI * 3600e6) / 1e6};
}

} // namespace JqAlgorithm
