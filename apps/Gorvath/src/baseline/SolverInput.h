#pragma once

#include "baseline/BroadcastRecords.h"
#include "baseline/CommonEpochs.h"
#include "gnss/BaselineTaskRecords.h"
#include "gnss/ObservationRecords.h"

namespace Gorvath {

inline constexpr int LcMode = 6; // of the solver's mode numbers

/// The mark and its antenna. A missing position stays 0. Throws the user's message for a station
/// that can't be solved.
StationInfo_t SolverStation(const JqDomain::Gnss::ObservationFile& file);

/// Changes what the settings have a say in: systems, mask and mode.
void ApplySettings(const JqDomain::Gnss::ProcessingSettings& settings, StaticConfig_t& config);

/// Signals that the record has no room for are left out.
void AddSignal(const Measurement& measurement, EpochObs_t& epoch);

/// One station's side of the epochs, without the systems that are off and what the user excluded.
/// Each takes 21 KB. `tick` is called now and then, and may throw.
std::vector<EpochObs_t>
SolverEpochs(const CommonEpochs& epochs, const std::vector<ObservationEpoch>& station,
             const StaticConfig_t& config,
             const std::vector<JqDomain::Gnss::ObservationSelection>& selections,
             const std::function<void()>& tick);

/// What the request's navigation assets hold for the period. The ionosphere model of the one that
/// covers it best goes into `config`.
BroadcastRecords LoadNavigation(const QJsonObject& request, Period period, StaticConfig_t& config,
                                const std::function<void()>& tick);

} // namespace Gorvath
