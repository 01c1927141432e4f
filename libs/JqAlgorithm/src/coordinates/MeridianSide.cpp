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

std::optional<Way> WayOfKinds(const T47ParameterSet& set, CoordinateKind from, CoordinateKind to)
{
    const bool isFromPlane = from == CoordinateKind::Plane;
    const bool isPlaneFit = set.model == ConversionModel::FourParameter;
    const bool isSideKnown = set.meridianSide != MeridianSide::Unknown;
    if (isFromPlane == (to == CoordinateKind::Plane) || !(isPlaneFit || isSideKnown))
        return {};
    // Most plane fits lead away from latitudes. Between datums both sides can have them.
    return Way{.isBack = isFromPlane == (set.meridianSide != MeridianSide::Target),
               .isCertain = isPlaneFit && isSideKnown};
}

bool LeadsBack(const T47ParameterSet& set, CoordinateKind from, CoordinateKind to)
{
    const auto asked = WayOfKinds(set, from, to);
    return asked ? asked->isBack : from == CoordinateKind::Plane;
}

} // namespace JqAlgorithm
