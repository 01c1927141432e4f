#pragma once

#include "baseline/BroadcastRecords.h"
#include "baseline/CommonEpochs.h"
#include "baseline/ObservationFilter.h"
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

/// One station's side of the epochs in the solver's form, without the systems that are off and what
/// the user excluded. Refers to what it is made from.
class SolverEpochs {
public:
    SolverEpochs(const CommonEpochs& epochs, const std::vector<ObservationEpoch>& station,
                 const StaticConfig_t& config, const ObservationFilter& filter);

    /// Points to this object, which makes each epoch when it is asked for: all together they would
    /// take gigabytes.
    EpochFeed_t Feed() const;

private:
    void Fill(int index, EpochObs_t& record) const;

    const CommonEpochs& m_epochs;
    const std::vector<ObservationEpoch>& m_station;
    const StaticConfig_t& m_config;
    const ObservationFilter& m_filter;
    std::vector<TimeStamp> m_times;
};

/// What the request's navigation assets hold for the period. The ionosphere model of the one that
/// covers it best goes into `config`.
BroadcastRecords LoadNavigation(const QJsonObject& request, Period period, StaticConfig_t& config,
                                const std::function<void()>& tick);

} // namespace Gorvath
