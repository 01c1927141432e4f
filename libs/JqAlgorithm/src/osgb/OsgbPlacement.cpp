#include "osgb/OsgbPlacement.h"

#include "Errors.h"
#include "coordinates/T47Transformer.h"
#include "gnss/LocalFrame.h"

namespace JqAlgorithm {

using namespace JqDomain;

CoordinatePoint OriginEastFirst(const CoordinatePoint& origin)
{
    const auto isNorthing = [](double value) { return value >= 1e6 && value <= 1e7; };
    if (isNorthing(origin.x) && !isNorthing(origin.y))
        return {origin.y, origin.x, origin.z};
    return origin;
}

void AlignWithPlane(const CoordinatePoint& origin, const PlaneToGlobe& toGlobe,
                    OsgbInsertTransform& insert)
{
    using namespace Gnss;
    constexpr double Step = 100;
    (void)JqShared::Attempt(nullptr, [&] {
        const auto geocentric = [](const CoordinatePoint& place) {
            return ToGeocentric({place.y, place.x, place.z}, {});
        };
        const Triple centre = geocentric(insert.translation);
        auto matrix = insert.matrix;
        for (int axis = 0; axis < 3; ++axis) {
            CoordinatePoint ahead = origin, behind = origin;
            for (const auto& [point, step] : {std::pair(&ahead, Step), std::pair(&behind, -Step)})
                (axis == 0 ? point->x : axis == 1 ? point->y : point->z) += step;
            const auto to = toGlobe(ahead), from = toGlobe(behind);
            if (!to || !from)
                return;
            const Triple way =
                LocalDifference(centre + geocentric(*to) - geocentric(*from), centre, {});
            for (int i = 0; i < 3; ++i)
                matrix[4 * axis + i] = way[i] / (2 * Step);
        }
        insert.matrix = matrix;
    });
}

OsgbInsertTransform ComputeOsgbInsertTransform(const T47ParameterSet& set,
                                               const CoordinatePoint& origin)
{
    OsgbInsertTransform insert{.translation = origin};
    if (!set.IsUsable())
        return insert;

    const auto toGlobe = [&set](const CoordinatePoint& point) -> std::optional<CoordinatePoint> {
        UCoordinatePoint place;
        if (!ApplyT47Transform(set, CoordinateKind::Plane, CoordinateKind::Geodetic,
                               {point.y, point.x, point.z}, false, place))
            return {};
        return CoordinatePoint{place.y, place.x, place.z};
    };
    const CoordinatePoint eastFirst = OriginEastFirst(origin);
    (void)JqShared::Attempt(nullptr, [&] {
        if (const auto place = toGlobe(eastFirst)) {
            insert.translation = *place;
            AlignWithPlane(eastFirst, toGlobe, insert);
        }
    });

    if (set.model == ConversionModel::FourParameter) {
        insert.rotation = {0, 0, set.forward.Ra};
        insert.scale = {set.forward.Km, set.forward.Km, 1};
    } else if (set.model == ConversionModel::SevenParameter) {
        const T47SevenParameters& p = set.parameters7;
        insert.rotation = {p.RX, p.RY, p.RZ};
        insert.scale = {1 + p.Km, 1 + p.Km, 1 + p.Km};
    }
    return insert;
}

} // namespace JqAlgorithm
