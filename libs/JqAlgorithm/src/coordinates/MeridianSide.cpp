#include "coordinates/MeridianSide.h"

#include "coordinates/DataPlace.h"

namespace JqAlgorithm {

using namespace JqDomain;

std::int32_t FindMeridianSide(CoordinateKind sourceKind, const UCoordinatePoint& source,
                              CoordinateKind targetKind, const UCoordinatePoint& target)
{
    const auto certainty = [](CoordinateKind kind, const UCoordinatePoint& point) {
        return kind != CoordinateKind::Plane ? 2 : int(IsOnGaussPlane(point.y, point.x));
    };
    const int ofSource = certainty(sourceKind, source), ofTarget = certainty(targetKind, target);
    return ofSource == ofTarget  ? MeridianSide::Unknown
           : ofSource > ofTarget ? MeridianSide::Source
                                 : MeridianSide::Target;
}

Way WayOfKinds(const T47ParameterSet& set, CoordinateKind from, CoordinateKind to)
{
    const bool isFromPlane = from == CoordinateKind::Plane;
    if (set.model != ConversionModel::FourParameter || isFromPlane == (to == CoordinateKind::Plane))
        return Way::Forward;
    if (set.meridianSide == MeridianSide::Unknown)
        return isFromPlane ? Way::Open : Way::Forward;
    return isFromPlane == (set.meridianSide == MeridianSide::Source) ? Way::Back : Way::Forward;
}

} // namespace JqAlgorithm
