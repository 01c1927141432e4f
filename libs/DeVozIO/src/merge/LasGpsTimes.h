#pragma once

#include "jobs/Progress.h"
#include "trajectory/GpsWeekTime.h"

#include <string>

namespace DeVozIO {

/// From 4,096 points spread over a LAS file, or from all of a LAZ file. Throws for a damaged one,
/// and `Canceled`.
JqAlgorithm::GpsTimeRange ReadLasGpsTimeRange(const std::string& path,
                                              const JqShared::CancelCallback& canceled);

} // namespace DeVozIO
