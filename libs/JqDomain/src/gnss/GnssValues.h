#pragma once

#include <array>
#include <memory>
#include <string>

namespace JqDomain::Gnss {

/// X, Y, Z in metres, or latitude, longitude (degrees) and height: the member says which.
using Triple = std::array<double, 3>;

/// Upper triangle by rows, in square metres: xx, xy, xz, yy, yz, zz.
using Covariance = std::array<double, 6>;

/// Points to the absolute path of a temporary file or folder, which is removed (and its lock
/// freed) when the last copy of the handle goes, on whichever thread that happens.
using TemporaryPathHandle = std::shared_ptr<const std::string>;

} // namespace JqDomain::Gnss
