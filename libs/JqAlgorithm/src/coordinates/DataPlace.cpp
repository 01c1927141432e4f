#include "coordinates/DataPlace.h"

#include "Errors.h"
#include "coordinates/GaussKrugerProjector.h"
#include "coordinates/GeodeticConversions.h"
#include "coordinates/ZoneNumber.h"

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

constexpr double Gap = 1000, GapInFrame = 100; // metres
constexpr double GapInDegrees = 0.01;

/// What is known by one spot, such as a typed point or a model's origin, lies around it.
MapExtent Ground(const MapExtent& known, double width)
{
    const bool isSpot = known.Width() == 0 && known.Height() == 0;
    return isSpot ? known.Widened(width / 2, width / 2) : known;
}

bool AreNear(const std::optional<MapExtent>& one, const std::optional<MapExtent>& other, double gap)
{
    return one && other && !Ground(*one, gap).Widened(gap, gap).Misses(Ground(*other, gap));
}

/// Whether the box around both is hardly more than their ground.
bool FillOneBox(const std::optional<MapExtent>& one, const std::optional<MapExtent>& other)
{
    constexpr double SpareRoom = 1.05;
    if (!one || !other)
        return !one && !other;
    const auto area = [](const MapExtent& box) { return box.Width() * box.Height(); };
    const MapExtent both = one->United(*other);
    return both == *one || both == *other ||
           (both.HasArea() && area(both) <= SpareRoom * (area(*one) + area(*other)));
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

bool DataPlace::Touches(const DataPlace& other) const
{
    const bool isOnPlane = metres && IsOnGaussPlane(metres->minX, metres->minY);
    return AreNear(degrees, other.degrees, GapInDegrees) ||
           AreNear(metres, other.metres, isOnPlane ? Gap : GapInFrame);
}

void AddPlace(std::vector<DataPlace>& places, DataPlace place)
{
    for (std::size_t i = 0; i < places.size();) {
        const auto& [degrees, metres] = places[i];
        if (!FillOneBox(degrees, place.degrees) || !FillOneBox(metres, place.metres)) {
            ++i;
            continue;
        }
        if (degrees)
            place.degrees = degrees->United(*place.degrees);
        if (metres)
            place.metres = metres->United(*place.metres);
        places.erase(places.begin() + long(i));
        i = 0; // the larger box may be filled by what didn't fit the smaller one
    }
    places.push_back(place);
}

bool GoOnFrom(std::vector<DataPlace> places, std::vector<DataPlace> others)
{
    for (std::size_t next = 0; next < others.size() && !places.empty(); ++next) {
        const auto reached = std::ranges::partition(
            places, [&](const DataPlace& place) { return !place.Touches(others[next]); });
        others.insert(others.end(), reached.begin(), reached.end());
        places.erase(reached.begin(), places.end());
    }
    return places.empty();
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
