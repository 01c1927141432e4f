#pragma once

#include "drone/DjiFlightRecords.h"

#include <array>
#include <string_view>

namespace JqAlgorithm {

using GimbalMatrix = std::array<std::array<double, 3>, 3>; ///< [row][column]

/// Rz(yaw) · Ry(pitch) · Rx(roll).
GimbalMatrix GimbalRotationMatrix(double yaw, double pitch, double roll);

/// The L3 camera records the gimbal's angles in both of its photos, but its lenses look 22.5° to
/// the left and right. For valid angles of that camera and a key that ends in "_LV" or "_RV" this
/// gives the lens's own angles, with the yaw in [0, 180], and returns true.
bool ApplyDualLensYawOffset(std::string_view photoKey, JqDomain::DjiGimbalAngles& angles);

} // namespace JqAlgorithm
