#include "coordinates/OnePointOneDirection.h"

#include "coordinates/ZoneNumber.h"

#include <numbers>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

std::optional<double> AzimuthRad(const BaseAndDirection& line)
{
    if (!(LineLength(line) >= 1e-6))
        return {};
    return std::atan2(line.direction.y - line.base.y, line.direction.x - line.base.x);
}

} // namespace

double LineLength(const BaseAndDirection& line)
{
    return std::hypot(line.direction.x - line.base.x, line.direction.y - line.base.y);
}

std::optional<int> CommonZoneNumber(const BaseAndDirection& line)
{
    const int zone = ZoneNumber(line.base.y);
    return ZoneNumber(line.direction.y) == zone ? std::optional(zone) : std::nullopt;
}

std::optional<PlaneFitParameters> SolveOnePointOneDirection(const BaseAndDirection& source,
                                                            const BaseAndDirection& target)
{
    const auto from = AzimuthRad(source);
    const auto to = AzimuthRad(target);
    if (!from || !to)
        return {};
    const double rotation = *to - *from;
    const double cosine = std::cos(rotation);
    const double sine = std::sin(rotation);
    return PlaneFitParameters{.CX = target.base.x - (source.base.x * cosine - source.base.y * sine),
                              .CY = target.base.y - (source.base.x * sine + source.base.y * cosine),
                              .Ra = rotation,
                              .a = target.base.z - source.base.z};
}

T47ParameterSet MakeOnePointOneDirectionParameterSet(const std::string& centralMeridianText,
                                                     double projectionHeight, int zone,
                                                     const PlaneFitParameters& tie)
{
    auto set = MakeFourParameterSet(tie);
    set.centralMeridianText = centralMeridianText;
    set.projectionHeight = projectionHeight;
    set.computed = true;
    SetZoneNumber(set, zone);
    return set;
}

double RotationDegrees(const PlaneFitParameters& tie)
{
    return tie.Ra * 180 / std::numbers::pi;
}

} // namespace JqAlgorithm
