#include "osgb/OsgbPlacement.h"

#include "Errors.h"
#include "coordinates/T47Transformer.h"

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

void SetLinearPart(OsgbInsertTransform& insert, const std::array<CoordinatePoint, 3>& rows)
{
    for (double* element = insert.matrix.data(); const CoordinatePoint& row : rows) {
        element[0] = row.x;
        element[1] = row.y;
        element[2] = row.z;
        element += 4;
    }
}

} // namespace

CoordinatePoint OriginEastFirst(const CoordinatePoint& origin)
{
    const auto isNorthing = [](double value) { return value >= 1e6 && value <= 1e7; };
    if (isNorthing(origin.x) && !isNorthing(origin.y))
        return {origin.y, origin.x, origin.z};
    return origin;
}

OsgbInsertTransform ComputeOsgbInsertTransform(const T47ParameterSet& set,
                                               const CoordinatePoint& origin)
{
    OsgbInsertTransform insert{.translation = origin};
    if (!set.IsUsable())
        return insert;

    (void)JqShared::Attempt(nullptr, [&] {
        const auto [east, north, height] = OriginEastFirst(origin);
        if (UCoordinatePoint place;
            ApplyT47Transform(set, CoordinateKind::Plane, CoordinateKind::Geodetic,
                              {north, east, height}, false, place))
            insert.translation = {place.y, place.x, place.z};
    });

    if (set.model == ConversionModel::FourParameter) {
        const double angle = set.forward.Ra, k = set.forward.Km;
        const double c = k * std::cos(angle), s = k * std::sin(angle);
        insert.rotation = {0, 0, angle};
        insert.scale = {k, k, 1};
        SetLinearPart(insert, {{{c, -s, 0}, {s, c, 0}, {0, 0, 1}}});
    } else if (set.model == ConversionModel::SevenParameter) {
        const T47SevenParameters& p = set.parameters7;
        const double k = 1 + p.Km;
        insert.rotation = {p.RX, p.RY, p.RZ};
        insert.scale = {k, k, k};
        SetLinearPart(insert, {{{k, p.RZ, -p.RY}, {-p.RZ, k, p.RX}, {p.RY, -p.RX, k}}});
    }
    return insert;
}

} // namespace JqAlgorithm
