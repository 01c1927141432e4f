#pragma once

#include "vector/PolylineGeometry.h"

#include <string>

namespace DeVozIO {

/// Drawn lines of two or more points as 3D polylines; one that ends within a millimetre of its
/// start is closed. On failure an earlier file stays whole.
[[nodiscard]] bool WriteConstraintLinesDxf(const std::vector<JqAlgorithm::Polyline>& lines,
                                           const std::string& path);

} // namespace DeVozIO
