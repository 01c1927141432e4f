#include "foundation/Positions.h"

#include "foundation/SolverNumbers.h"

namespace mostrane {
namespace {

constexpr double SemiMajorAxis = 6378137;
constexpr double EccentricitySquared = 0.00669437999014;

double PrimeVerticalRadius(double sinLatitude)
{
    return SemiMajorAxis / std::sqrt(1 - EccentricitySquared * Square(sinLatitude));
}

} // namespace

XYZPosition::XYZPosition(const BLHPosition& geodetic)
{
    const double radius = PrimeVerticalRadius(std::sin(geodetic.B));
    const double fromAxis = (radius + geodetic.H) * std::cos(geodetic.B);
    X = fromAxis * std::cos(geodetic.L);
    Y = fromAxis * std::sin(geodetic.L);
    Z = (radius * (1 - EccentricitySquared) + geodetic.H) * std::sin(geodetic.B);
}

BLHPosition XYZPosition::ToBLH() const
{
    return BLHPosition(*this);
}

NEUPosition XYZPosition::ToNEU(const XYZPosition& origin) const
{
    return EcefVectorToEnu(origin, *this - origin);
}

BLHPosition::BLHPosition(const XYZPosition& position)
{
    // z is measured from where the normal meets the axis. Each round gains a factor of 150.
    const double fromAxisSquared = Square(position.X) + Square(position.Y);
    double z = position.Z;
    double radius = SemiMajorAxis;
    for (int round = 0; round < 20 && z != 0; ++round) {
        const double sinLatitude = z / std::sqrt(fromAxisSquared + z * z);
        radius = PrimeVerticalRadius(sinLatitude);
        const double previous = z;
        z = position.Z + radius * EccentricitySquared * sinLatitude;
        if (std::abs(z - previous) < 1e-6)
            break;
    }
    B = std::atan2(z, std::sqrt(fromAxisSquared));
    L = std::atan2(position.Y, position.X);
    H = std::sqrt(fromAxisSquared + z * z) - radius;
}

NEUPosition::NEUPosition(const XYZPosition& point, const XYZPosition& origin)
    : NEUPosition(point.ToNEU(origin))
{
}

NEUPosition::NEUPosition(const BLHPosition& point, const XYZPosition& origin)
    : NEUPosition(XYZPosition(point), origin)
{
}

LocalFrame::LocalFrame(const BLHPosition& station)
{
    const double sinB = std::sin(station.B), cosB = std::cos(station.B);
    const double sinL = std::sin(station.L), cosL = std::cos(station.L);
    north = {-sinB * cosL, -sinB * sinL, cosB};
    east = {-sinL, cosL, 0};
    up = {cosB * cosL, cosB * sinL, sinB};
}

AzEl LocalFrame::Direction(const XYZPosition& vector) const
{
    const NEUPosition local = ToNEU(vector);
    const double horizontal = std::sqrt(Square(local.N) + Square(local.E));
    return {AzimuthFromNorthEast(local.N, local.E),
            horizontal == 0 ? Pi / 2 : std::atan(local.U / horizontal)};
}

kerv::dMatrix NEURotationMatrix(const BLHPosition& station)
{
    const auto [n, e, u] = LocalFrame(station);
    return kerv::dMatrix(3, 3, {n.X, n.Y, n.Z, e.X, e.Y, e.Z, u.X, u.Y, u.Z});
}

double AzimuthFromNorthEast(double north, double east)
{
    if (north == 0 && east == 0)
        return 0;
    const double azimuth = std::atan2(east, north);
    return azimuth < 0 ? azimuth + 2 * Pi : azimuth;
}

NEUPosition EcefVectorToEnu(const XYZPosition& station, const XYZPosition& vector)
{
    return LocalFrame(station.ToBLH()).ToNEU(vector);
}

} // namespace mostrane
