#pragma once

#include "merge/Shape.h"

namespace DeVozIO {

/// Makes the rings of neighbouring polygons agree to the last bit, so that a seam can be moved as
/// one line: corners closer than `tolerance` become one, and a ring that passes another's corner
/// takes it in. Rings are without their closing point.
std::vector<EastNorthLine> WithSharedCorners(std::vector<EastNorthLine> rings,
                                             double tolerance = 0.05);

} // namespace DeVozIO
