#include "drone/GimbalRotation.h"

#include "AngleUnits.h"
#include "text/TextColumns.h"

#include <cmath>

namespace JqAlgorithm {
namespace {

constexpr double LensOffset = 22.5;

GimbalMatrix Product(const GimbalMatrix& left, const GimbalMatrix& right)
{
    GimbalMatrix product{};
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            for (int k = 0; k < 3; ++k)
                product[row][column] += left[row][k] * right[k][column];
    return product;
}

/// The opposite direction of an angle within ±180°, in [−180, 180).
double Opposite(double degrees)
{
    return std::fmod(degrees + 360, 360) - 180;
}

} // namespace

GimbalMatrix GimbalRotationMatrix(double yaw, double pitch, double roll)
{
    const double cy = std::cos(yaw * RadiansPerDegree), sy = std::sin(yaw * RadiansPerDegree);
    const double cp = std::cos(pitch * RadiansPerDegree), sp = std::sin(pitch * RadiansPerDegree);
    const double cr = std::cos(roll * RadiansPerDegree), sr = std::sin(roll * RadiansPerDegree);
    return {{{cp * cy, sp * cy * sr - cr * sy, sp * cy * cr + sr * sy},
             {cp * sy, sp * sy * sr + cr * cy, sp * sy * cr - sr * cy},
             {-sp, sr * cp, cr * cp}}};
}

bool ApplyDualLensYawOffset(std::string_view photoKey, JqDomain::DjiGimbalAngles& angles)
{
    using JqShared::AsciiUpper;
    const std::string key = AsciiUpper(photoKey);
    const double offset = key.ends_with("_LV")   ? -LensOffset
                          : key.ends_with("_RV") ? LensOffset
                                                 : 0;
    if (!angles.valid || offset == 0 ||
        AsciiUpper(angles.cameraModel).find("L3") == std::string::npos)
        return false;

    const auto r = Product(GimbalRotationMatrix(angles.yaw, angles.pitch, angles.roll),
                           GimbalRotationMatrix(offset, 0, 0));
    angles.yaw = std::atan2(r[1][0], r[0][0]) / RadiansPerDegree;
    angles.pitch = std::atan2(-r[2][0], std::hypot(r[2][1], r[2][2])) / RadiansPerDegree;
    angles.roll = std::atan2(r[2][1], r[2][2]) / RadiansPerDegree;
    if (std::abs(angles.yaw) < 1e-12) {
        angles.yaw = 0;
    } else if (angles.yaw < 0) { // the same rotation, written with a positive yaw
        angles.yaw += 180;
        angles.pitch = Opposite(-angles.pitch);
        angles.roll = Opposite(angles.roll);
    }
    return true;
}

} // namespace JqAlgorithm
