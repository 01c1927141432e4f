#pragma once

#include "foundation/dMatrix.h"

#include <cmath>

// Positions on the WGS-84 ellipsoid, in metres and radians.

namespace mostrane {

struct BLHPosition;
struct NEUPosition;

/// An Earth-fixed position, or a vector between two.
struct XYZPosition {
    double X = 0, Y = 0, Z = 0;

    XYZPosition() = default;
    constexpr XYZPosition(double x, double y, double z) : X(x), Y(y), Z(z) {}
    explicit XYZPosition(const double (&xyz)[3]) : X(xyz[0]), Y(xyz[1]), Z(xyz[2]) {}
    explicit XYZPosition(const BLHPosition& geodetic);

    BLHPosition ToBLH() const;
    /// This minus the origin, in the origin's local frame.
    NEUPosition ToNEU(const XYZPosition& origin) const;

    double operator[](int axis) const { return axis == 0 ? X : axis == 1 ? Y : Z; }
    double& operator[](int axis) { return axis == 0 ? X : axis == 1 ? Y : Z; }
    XYZPosition operator+(const XYZPosition& v) const { return {X + v.X, Y + v.Y, Z + v.Z}; }
    XYZPosition operator-(const XYZPosition& v) const { return {X - v.X, Y - v.Y, Z - v.Z}; }
    XYZPosition operator*(double factor) const { return {X * factor, Y * factor, Z * factor}; }
    double Dot(const XYZPosition& v) const { return X * v.X + Y * v.Y + Z * v.Z; }
    double Length() const { return std::sqrt(Dot(*this)); }
    bool operator==(const XYZPosition&) const = default;
};

/// Latitude, longitude (east positive) and ellipsoidal height.
struct BLHPosition {
    double B = 0, L = 0, H = 0;

    BLHPosition() = default;
    constexpr BLHPosition(double b, double l, double h) : B(b), L(l), H(h) {}
    /// Good to a micrometre, the poles included.
    explicit BLHPosition(const XYZPosition& position);
};

struct NEUPosition {
    double N = 0, E = 0, U = 0;

    NEUPosition() = default;
    constexpr NEUPosition(double n, double e, double u) : N(n), E(e), U(u) {}
    NEUPosition(const XYZPosition& point, const XYZPosition& origin);
    NEUPosition(const BLHPosition& point, const XYZPosition& origin);
};

struct AzEl {
    double azimuth = 0; // clockwise from north, in [0, 2π)
    double elevation = 0;
};

/// The north, east and up axes at a station: make it once, then turn many vectors.
struct LocalFrame {
    explicit LocalFrame(const BLHPosition& station);

    NEUPosition ToNEU(const XYZPosition& vector) const
    {
        return {north.Dot(vector), east.Dot(vector), up.Dot(vector)};
    }
    AzEl Direction(const XYZPosition& vector) const;

    XYZPosition north, east, up;
};

/// 3 x 3, rows north, east, up.
kerv::dMatrix NEURotationMatrix(const BLHPosition& station);

double AzimuthFromNorthEast(double north, double east);

/// The local components of an Earth-fixed vector at a station.
NEUPosition EcefVectorToEnu(const XYZPosition& station, const XYZPosition& vector);

} // namespace mostrane
