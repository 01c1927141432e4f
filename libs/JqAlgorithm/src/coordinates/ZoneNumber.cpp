#include "coordinates/ZoneNumber.h"

#include "coordinates/VectorMath.h"

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

constexpr double ZoneStep = 1e6;
/// A plane reaches 668 km to both sides of its meridian.
constexpr double ZoneReach = 7e5;
constexpr double SmallestWithZone = 1e7;

JQ_COLUMN_LOOP void Drop(const ZoneExtent extent, const double* __restrict north,
                         double* __restrict east, std::size_t size)
{
    for (std::size_t i = 0; i < size; ++i)
        east[i] = extent.Contains(north[i], east[i]) ? east[i] : VectorMath::NotANumber;
}

} // namespace

int ZoneNumber(double easting)
{
    return std::abs(easting) < SmallestWithZone ? 0 : int(easting / ZoneStep);
}

double CentralEastingOf(int zone)
{
    return zone * ZoneStep + 500000;
}

ZoneExtent::ZoneExtent(double centralEasting)
{
    const int zone = ZoneNumber(centralEasting);
    m_west = zone ? CentralEastingOf(zone) - ZoneReach : -SmallestWithZone;
    m_east = zone ? CentralEastingOf(zone) + ZoneReach : SmallestWithZone;
    m_north = 2 * SmallestWithZone;
}

void ZoneExtent::DropOthers(PointColumns points) const
{
    Drop(*this, points.x.data(), points.y.data(), points.Size());
}

void SetZoneNumber(T47ParameterSet& set, int zone)
{
    if (zone != 0)
        set.coordinateSystem = {.falseEasting = CentralEastingOf(zone),
                                .heightFittingConfigured = true};
}

} // namespace JqAlgorithm
