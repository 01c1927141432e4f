#include "coordinates/DataPlace.h"

#include "Errors.h"
#include "coordinates/GaussKrugerProjector.h"
#include "coordinates/GeodeticConversions.h"
#include "coordinates/ZoneNumber.h"

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

/// A network that grows point by point goes on within this.
constexpr double Reach = 20000, ReachInDegrees = 0.2;

using Box = std::optional<MapExtent>;

bool AreNear(const Box& one, const Box& other, double reach)
{
    return one && other && !one->Widened(reach, reach).Misses(*other);
}

/// Nothing when the two have no measure in common.
std::optional<bool> AreNear(const DataPlace& one, const DataPlace& other)
{
    const bool haveMetres = one.metres && other.metres;
    // Probably the same data, of which another meridian was said since.
    if (haveMetres && (one.metres->Contains(*other.metres) || other.metres->Contains(*one.metres)))
        return true;
    if (one.degrees && other.degrees)
        return AreNear(one.degrees, other.degrees, ReachInDegrees);
    return haveMetres ? std::optional(AreNear(one.metres, other.metres, Reach)) : std::nullopt;
}

/// Makes the box that of both, unless they lie apart.
bool Join(Box& box, const Box& other, double reach)
{
    if (!box && !other)
        return true;
    if (!AreNear(box, other, reach))
        return false;
    box = box->United(*other);
    return true;
}

std::optional<MapExtent> BoxAround(const std::vector<UCoordinatePoint>& points)
{
    std::optional<MapExtent> box;
    for (const auto& [north, east, height] : points)
        if (const MapExtent spot{east, east, north, north}; spot.IsFinite())
            box = box.value_or(spot).United(spot);
    return box;
}

bool AreDegrees(const MapExtent& box, CoordinateKind kind)
{
    constexpr MapExtent Earth{-180, 180, -90, 90}, China{73, 136, 3, 54};
    return (kind == CoordinateKind::Plane ? China : Earth).Contains(box);
}

} // namespace

DataPlace DataPlace::Widened() const
{
    const auto widened = [](const Box& box) {
        return box ? std::optional(box->Widened(box->Width(), box->Height())) : box;
    };
    return {widened(degrees), widened(metres)};
}

void AddPlace(std::vector<DataPlace>& places, DataPlace place)
{
    std::erase_if(places, [&](const DataPlace& known) {
        DataPlace both = place;
        // The same ground on two planes is two places.
        const bool isOne = Join(both.degrees, known.degrees, ReachInDegrees) &&
                           Join(both.metres, known.metres, Reach);
        if (isOne)
            place = both;
        return isOne;
    });
    places.push_back(place);
}

bool LieElsewhere(const std::vector<DataPlace>& places, const std::vector<DataPlace>& others)
{
    return std::ranges::any_of(places, [&](const DataPlace& place) {
        bool isCompared = false;
        for (const DataPlace& other : others)
            if (const auto isNear = AreNear(place, other)) {
                if (*isNear)
                    return false;
                isCompared = true;
            }
        return isCompared;
    });
}

bool IsOnGaussPlane(double east, double north)
{
    constexpr double FarthestFromMeridian = 4e5, Southernmost = 1.9e6, Northernmost = 6.1e6;
    return std::abs(east - CentralEastingOf(ZoneNumber(east))) < FarthestFromMeridian &&
           north > Southernmost && north < Northernmost;
}

DataPlace PlaceOnPlane(const MapExtent& metres, double centralMeridian, double projectionHeight)
{
    if (!metres.IsFinite())
        return {};
    if (!IsOnGaussPlane(metres.minX, metres.minY))
        return {.metres = metres};
    MapExtent box = metres;
    const double zone = CentralEastingOf(ZoneNumber(box.minX)) - CentralEastingOf(0);
    box.minX -= zone;
    box.maxX -= zone;
    DataPlace place{.metres = box};
    if (centralMeridian != 0)
        (void)JqShared::Attempt(nullptr, [&] {
            const GaussKrugerProjector plane(
                MakeGaussProjectionSettings(centralMeridian, projectionHeight));
            place.degrees = BoxAround(
                {plane.Inverse({box.minY, box.minX, 0}), plane.Inverse({box.maxY, box.maxX, 0})});
        });
    return place;
}

DataPlace PlaceOfPoints(const std::vector<UCoordinatePoint>& points, CoordinateKind kind,
                        double centralMeridian, double projectionHeight)
{
    auto box = BoxAround(points);
    if (box && kind == CoordinateKind::Geocentric && !AreDegrees(*box, kind)) {
        auto onEarth = points;
        for (auto& point : onEarth)
            point = CartesianToGeodetic(point);
        box = BoxAround(onEarth);
    }
    if (!box)
        return {};
    return AreDegrees(*box, kind) ? DataPlace{.degrees = box}
                                  : PlaceOnPlane(*box, centralMeridian, projectionHeight);
}

} // namespace JqAlgorithm
