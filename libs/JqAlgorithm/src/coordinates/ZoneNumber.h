#pragma once

#include "coordinates/PointColumns.h"
#include "coordinates/T47Records.h"

// Eastings may carry the number of their zone in front: 39519063.65 lies in zone 39. To a fit,
// which turns and stretches, such a number is 39 000 km.
namespace JqAlgorithm {

/// 0 for an easting without one.
int ZoneNumber(double easting);

/// Where a zone's central meridian lies; 500000 for 0.
double CentralEastingOf(int zone);

/// The sentence for coordinates with another zone number than a plane or fit expects.
inline constexpr char OtherZoneMessage[] =
    "东坐标的带号与参数不一致，请加上或去掉带号，或用同样的坐标重新计算参数";

/// The points that lie on a plane, as far as their zone number says. Sites may have any origin.
class ZoneExtent {
public:
    /// Everything.
    ZoneExtent() = default;
    /// `centralEasting` is that of the plane's central meridian.
    explicit ZoneExtent(double centralEasting);

    bool Contains(double north, double east) const
    {
        return (east >= m_west) & (east <= m_east) & (std::abs(north) <= m_north);
    }
    /// Makes the points that don't lie there fail.
    void DropOthers(PointColumns points) const;

private:
    double m_west = -HUGE_VAL;
    double m_east = HUGE_VAL;
    double m_north = HUGE_VAL;
};

/// Gives the eastings on the plane of a four-parameter set this zone number; 0 leaves the set
/// alone.
void SetZoneNumber(JqDomain::T47ParameterSet& set, int zone);

} // namespace JqAlgorithm
