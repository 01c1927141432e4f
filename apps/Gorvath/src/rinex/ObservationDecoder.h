#pragma once

#include "gnss/observations/FileCursor.h"
#include "rinex/ObservationEpoch.h"

namespace Gorvath {

/// Streams the ranges and phases of a RINEX 2 or 3 observation file, in the file's order. Left out
/// are events, signals that the solver can't use, values that are damaged or cut off, and phases
/// flagged as half a cycle in doubt. Throws the user's message for another kind of file.
void DecodeRinexObservations(JqIO::Gnss::FileCursor& file, const EpochCallback& onEpoch);

} // namespace Gorvath
