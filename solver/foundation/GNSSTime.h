#pragma once

#include "StaticSolveInterface.h"
#include "foundation/Epoch.h"

namespace mostrane {

/// The same instant in the solver's form and in that of the exported records, without loss.
Epoch EpochFromTimeStamp(const TimeStamp& stamp);
TimeStamp TimeStampFromEpoch(const Epoch& epoch);

/// The GPS time of an instant that is given in UTC.
Epoch GpsFromUtc(const Epoch& utc);

} // namespace mostrane
