#include "coordinates/ControlPointPlane.h"

#include "AngleUnits.h"
#include "Errors.h"
#include "coordinates/DataPlace.h"
#include "coordinates/T47Transformer.h"
#include "text/AngleText.h"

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

/// Infinite where it isn't converted.
double ErrorAt(const T47ControlPoint& point, const T47ParameterSet& set, CoordinateKind from,
               CoordinateKind to)
{
    const auto moved = Moved(set, from, to, point);
    return moved ? std::hypot(moved->x - point.x, moved->y - point.y, moved->z - point.h)
                 : HUGE_VAL;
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
        return ErrorAt(point, set, sourceKind, targetKind) < 1;
    });
}

double LargestError(const T47ParameterSet& set, CoordinateKind sourceKind,
                    CoordinateKind targetKind, const std::vector<T47ControlPoint>& points)
{
    double largest = 0;
    for (const T47ControlPoint& point : points)
        largest = std::max(largest, ErrorAt(point, set, sourceKind, targetKind));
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

std::optional<double> MeridianOfTargetPlane(CoordinateKind sourceKind,
                                            const std::vector<T47ControlPoint>& points)
{
    constexpr double OtherDatum = 150, LengthError = 0.1;       // metres
    constexpr double LargestTurn = 1e-3, LargestStretch = 8e-4; // that of 5000 m
    if (points.size() < 2 || sourceKind != CoordinateKind::Geodetic ||
        !IsOnGaussPlane(points[0].y, points[0].x))
        return {};
    const T47ControlPoint& first = points[0];
    const T47ControlPoint& second = *std::ranges::max_element(points, {}, [&](const auto& point) {
        return std::hypot(point.x - first.x, point.y - first.y);
    });
    const double east = first.y - CentralEastingOf(ZoneNumber(first.y)) + CentralEastingOf(0);
    const double metresPerDegree = 111'320 * std::cos(first.B * RadiansPerDegree);
    const auto onPlane = [&](const T47ControlPoint& point, double meridian) {
        return Moved(OrdinaryProjection(JqShared::FormatDmsAngle(meridian, 'E')), sourceKind,
                     CoordinateKind::Plane, point);
    };
    double meridian = first.L;
    for (int i = 0; i < 3; ++i)
        if (const auto plane = onPlane(first, meridian))
            meridian += (plane->y - east) / metresPerDegree;
    meridian = std::round(meridian * 60) / 60;

    const auto from = onPlane(first, meridian), to = onPlane(second, meridian);
    if (!from || !to)
        return {};
    const double scale = first.x / from->x; // a northing counts from the equator
    const double north = to->x - from->x, aside = to->y - from->y;
    const double turned =
        std::hypot(second.x - first.x - north * scale, second.y - first.y - aside * scale);
    const bool isSame = std::abs(from->y - east) < OtherDatum &&
                        std::abs(scale - 1) < LargestStretch &&
                        turned < LargestTurn * std::hypot(north, aside) + LengthError;
    return isSame ? std::optional(meridian) : std::nullopt;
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
