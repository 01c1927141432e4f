#pragma once

#include "trajectory/GpsWeekTime.h"

#include <string>

namespace DeVozIO {

/// From 4,096 points spread over a LAS file, or from all of a LAZ file. Throws for a damaged one.
JqAlgorithm::GpsTimeRange ReadLasGpsTimeRange(const std::string& path);

} // namespace DeVozIO
