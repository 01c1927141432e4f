#pragma once

#include "trajectory/SlipMarker.h"

#include <QString>

namespace Gorvath {

/// Writes what RTKLIB reads of a station: ranges, phases, and where those may have slipped. Takes
/// epochs in time order, and of each band the signal that was tracked most.
void WriteRinexObservations(const QString& path, std::vector<ObservationEpoch> epochs, Role role);

} // namespace Gorvath
