#pragma once

#include "jobs/Progress.h"
#include "rinex/RinexRecords.h"

namespace JqIO {

/// Puts a copy of the base station's observations beside every RTK file of a LiDAR survey, under
/// that file's name, and on request gives the flight's other files that name too. Files that are
/// named after an RTK file of their folder keep their names. Throws when there is nothing to do.
JqDomain::BaseStationDistributionResult
DistributeToFlights(const JqDomain::BaseStationDistributionRequest& request,
                    const JqDomain::FileCountCallback& progress,
                    const JqShared::CancelCallback& canceled);

} // namespace JqIO
