#pragma once

#include "gnss/ObservationRecords.h"
#include "gnss/ProcessingSettings.h"

#include <QString>

namespace Gorvath {

enum class Direction { Forward, Backward };

/// The option file of a kinematic run: the settings' own options, and what must hold for all runs.
/// The base's position is its mark; the rover's solution is its antenna's phase centre.
QString RtklibOptions(const JqDomain::Gnss::ProcessingSettings& settings,
                      const JqDomain::Gnss::ObservationFile& base,
                      const JqDomain::Gnss::ObservationFile& rover, Direction direction);

} // namespace Gorvath
