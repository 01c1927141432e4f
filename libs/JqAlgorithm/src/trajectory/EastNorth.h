#pragma once

#include "AngleUnits.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <vector>

// Directions are radians from east towards north. An axis is a direction without sense, in [0, π).
namespace JqAlgorithm {

/// A point or a vector in the plane.
struct EastNorth {
    double east = 0;
    double north = 0;

    static EastNorth Towards(double direction)
    {
        return {std::cos(direction), std::sin(direction)};
    }

    EastNorth operator+(EastNorth other) const { return {east + other.east, north + other.north}; }
    EastNorth operator-(EastNorth other) const { return {east - other.east, north - other.north}; }
    EastNorth operator*(double factor) const { return {east * factor, north * factor}; }
    bool operator==(const EastNorth&) const = default;

    double Length() const { return std::hypot(east, north); }
    double DistanceTo(EastNorth other) const { return (other - *this).Length(); }
    double Direction() const { return std::atan2(north, east); }
    EastNorth Unit() const { return *this * (1 / Length()); }
    EastNorth Left() const { return {-north, east}; }
    /// The components along a unit vector and to its left.
    double Along(EastNorth unit) const { return east * unit.east + north * unit.north; }
    double Across(EastNorth unit) const { return Along(unit.Left()); }
};

using EastNorthLine = std::vector<EastNorth>;

/// The least and the greatest of some values.
struct ValueSpan {
    double low = std::numeric_limits<double>::infinity();
    double high = -low;

    bool Holds(double value) const { return value >= low && value <= high; }
};

inline ValueSpan SpanAlong(const EastNorthLine& points, EastNorth unit)
{
    ValueSpan span;
    for (const EastNorth point : points)
        span = {std::min(span.low, point.Along(unit)), std::max(span.high, point.Along(unit))};
    return span;
}

inline double AxisOf(double direction)
{
    const double rest = std::fmod(direction, std::numbers::pi);
    return rest < 0 ? rest + std::numbers::pi : rest;
}

/// 0 to 90.
inline double AxialDifferenceDegrees(double a, double b)
{
    return std::abs(std::remainder(a - b, std::numbers::pi)) * DegreesPerRadian;
}

/// The weighted mean of axes.
struct AxisMean {
    EastNorth doubled;

    void Add(double direction, double weight)
    {
        doubled = doubled + EastNorth::Towards(2 * direction) * weight;
    }
    bool IsDefined() const { return doubled.Length() >= 1e-12; }
    double Axis() const { return AxisOf(doubled.Direction() / 2); }
};

inline double MeanAxialDirection(double a, double b)
{
    return AxisMean{EastNorth::Towards(2 * a) + EastNorth::Towards(2 * b)}.Axis();
}

} // namespace JqAlgorithm
