#include "coordinates/ProjectionDeformation.h"

namespace JqAlgorithm {

using namespace JqDomain;

ProjectionDeformation ComputeProjectionDeformation(double yOffset, double height,
                                                   double projectionHeight, double radius)
{
    constexpr double cmPerKm = 100000;
    const double ellipsoidTerm = yOffset * yOffset / (2 * radius * radius) * cmPerKm;
    const double heightTerm = -(height - projectionHeight) / radius * cmPerKm;
    return {ellipsoidTerm, heightTerm, ellipsoidTerm + heightTerm};
}

ProjectionDeformation DeformationOnPlane(const UCoordinatePoint& point, double projectionHeight)
{
    constexpr double falseEasting = 500000;
    return ComputeProjectionDeformation(point.y - falseEasting, point.z, projectionHeight,
                                        DeformationEarthRadius);
}

} // namespace JqAlgorithm
