#pragma once

#include <cmath>

namespace JqDomain {

/// A point as maps and drawings have it. Surveyors' x and y are the other way round: for those see
/// `UCoordinatePoint`.
struct CoordinatePoint {
    double x = 0; ///< east, or longitude
    double y = 0; ///< north, or latitude
    double z = 0; ///< height

    bool IsFinite() const { return std::isfinite(x) && std::isfinite(y) && std::isfinite(z); }
    bool operator==(const CoordinatePoint&) const = default;
};

} // namespace JqDomain
