#pragma once

#include "StaticSolveInterface.h"

#include <cmath>
#include <numbers>

// Geometry and time of the simulator. Nothing here may come from the solver: a fault that both
// shared would cancel.

namespace GnssSimulator {

inline constexpr double Degree = std::numbers::pi / 180;
inline constexpr double FullTurn = 2 * std::numbers::pi;
inline constexpr double LightSpeed = 299792458;
inline constexpr double EarthSpin = 7.2921151467e-5;

/// Simulated time is GPS time in seconds from the start of this week (2024-02-04).
inline constexpr int OriginWeek = 2300;
inline constexpr double Hour = 3600, Day = 24 * Hour, Week = 7 * Day;

constexpr double TimeOf(int gpsWeek, double secondOfWeek)
{
    return (gpsWeek - OriginWeek) * Week + secondOfWeek;
}

/// Of time + offset; a small offset keeps all its digits.
TimeStamp StampOf(double time, double offset = 0);

struct Vector {
    double x = 0, y = 0, z = 0;

    Vector operator+(const Vector& v) const { return {x + v.x, y + v.y, z + v.z}; }
    Vector operator-(const Vector& v) const { return {x - v.x, y - v.y, z - v.z}; }
    Vector operator*(double factor) const { return {x * factor, y * factor, z * factor}; }
    double Dot(const Vector& v) const { return x * v.x + y * v.y + z * v.z; }
    Vector Cross(const Vector& v) const
    {
        return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x};
    }
    double Length() const { return std::sqrt(Dot(*this)); }

    /// Turned counter-clockwise about an axis.
    Vector AboutX(double angle) const
    {
        const double s = std::sin(angle), c = std::cos(angle);
        return {x, c * y - s * z, s * y + c * z};
    }
    Vector AboutZ(double angle) const
    {
        const double s = std::sin(angle), c = std::cos(angle);
        return {c * x - s * y, s * x + c * y, z};
    }
};

struct NorthEastUp {
    double north = 0, east = 0, up = 0;

    double Horizontal() const { return std::hypot(north, east); }
};

/// A point near the WGS-84 ellipsoid, with its local axes.
struct Site {
    static Site At(double latitudeDegrees, double longitudeDegrees, double height);
    static Site At(const Vector& position);

    /// The point that lies this far along the local axes.
    Site Offset(const NorthEastUp& offset) const;
    /// The point that lies this far along the ground, and `up` higher above the ellipsoid.
    Site Neighbour(const NorthEastUp& offset) const;
    /// Where an Earth-fixed position lies from here: the error of a solution.
    NorthEastUp ErrorOf(const double (&xyz)[3]) const;

    Vector position;
    double latitudeRad = 0, longitudeRad = 0, height = 0;
    Vector north{}, east{}, up{};
};

} // namespace GnssSimulator
