#include "coordinates/ControlPointPlane.h"

#include "Errors.h"
#include "coordinates/T47Transformer.h"

#include <algorithm>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

/// A set without a meridian may throw, and so may a point outside the zone.
std::optional<UCoordinatePoint> Moved(const T47ParameterSet& set, CoordinateKind from,
                                      CoordinateKind to, const T47ControlPoint& point)
{
    UCoordinatePoint moved;
    const char* failure = "";
    (void)JqShared::Attempt(nullptr, [&] {
        failure =
            T47Transformer(set, from, to, false).Transform({point.B, point.L, point.H}, moved);
    });
    return failure ? std::nullopt : std::optional(moved);
}

const double Radius = EllipsoidParameters().semiMajorAxis;

T47ParameterSet OrdinaryProjection(const std::string& centralMeridianText)
{
    T47ParameterSet projection = MakeCgcs2000Set();
    projection.centralMeridianText = centralMeridianText;
    return projection;
}

} // namespace

bool LeadsToTarget(const T47ParameterSet& set, CoordinateKind sourceKind, CoordinateKind targetKind,
                   const std::vector<T47ControlPoint>& points)
{
    return std::ranges::any_of(points, [&](const T47ControlPoint& point) {
        const auto moved = Moved(set, sourceKind, targetKind, point);
        return moved && std::hypot(moved->x - point.x, moved->y - point.y, moved->z - point.h) < 1;
    });
}

double LargestHeightError(const T47ParameterSet& set, CoordinateKind sourceKind,
                          CoordinateKind targetKind, const std::vector<T47ControlPoint>& points)
{
    double largest = 0;
    for (const T47ControlPoint& point : points) {
        const auto moved = Moved(set, sourceKind, targetKind, point);
        largest = std::max(largest, moved ? std::abs(moved->z - point.h) : HUGE_VAL);
    }
    return largest;
}

std::optional<double> HeightOfTargetPlane(const std::string& centralMeridianText,
                                          CoordinateKind sourceKind,
                                          const std::vector<T47ControlPoint>& points)
{
    constexpr double SameDatum = 2; // metres
    const auto projection = OrdinaryProjection(centralMeridianText);
    std::optional<double> height;
    for (const T47ControlPoint& point : points) {
        const auto plane = Moved(projection, sourceKind, CoordinateKind::Plane, point);
        if (!plane)
            return {};
        // The plane of a height is as much larger, and a northing counts from the equator.
        const double stretch = height ? 1 + *height / Radius : point.x / plane->x;
        const double east =
            CentralEastingOf(ZoneNumber(point.y)) + (plane->y - CentralEastingOf(0)) * stretch;
        if (!(std::hypot(point.x - plane->x * stretch, point.y - east) < SameDatum))
            return {};
        height = (stretch - 1) * Radius;
    }
    return height;
}

std::optional<double> HeightOfTargetLengths(const std::string& centralMeridianText, double height,
                                            CoordinateKind sourceKind,
                                            const std::vector<T47ControlPoint>& points)
{
    constexpr double LengthError = 0.03; // metres
    const auto projection = OrdinaryProjection(centralMeridianText);
    std::optional<UCoordinatePoint> first;
    double longest = 0, excess = 0;
    for (const T47ControlPoint& point : points) {
        const auto plane = Moved(projection, sourceKind, CoordinateKind::Plane, point);
        if (!plane)
            return {};
        if (!first)
            first = plane;
        const double length = std::hypot(plane->x - first->x, plane->y - first->y);
        if (length > longest) {
            longest = length;
            excess = std::hypot(point.x - points[0].x, point.y - points[0].y) - length;
        }
    }
    const double ofHeight = longest * height / Radius;
    if (std::abs(ofHeight) < 4 * LengthError)
        return {};
    if (std::abs(excess) < std::abs(ofHeight) / 4)
        return 0;
    return std::abs(excess - ofHeight) < std::abs(ofHeight) / 4 ? std::optional(height)
                                                                : std::nullopt;
}

} // namespace JqAlgorithm
