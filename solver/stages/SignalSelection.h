#pragma once

#include "StaticSolveInterface.h"
#include "foundation/PeriodRecords.h"
#include "foundation/ZDObsData.h"
#include "stages/SolveConfig.h"

namespace mostrane {

/// The signal codes that feed the two carriers of each reference slot; 0 where there is none. A
/// receiver keeps one code per band, since two codes may differ by part of a cycle. BDS satellites
/// above PRN 18 always use the second group's, which differ only where the others pair with B2I.
using SignalSelection = std::array<std::array<int, CarrierCount>, ReferenceSlotCount>;

/// The choice of signals looks at no more.
inline constexpr int SurveyedEpochs = 102;

struct SelectedSignals {
    SignalSelection base, rover;
};

/// Takes the commonest code of every band in the first epochs. Brings the BDS and Galileo choices
/// of `config` to signals that can be loaded and that the rover has.
SelectedSignals SelectSignals(std::span<const EpochObs_t> base, std::span<const EpochObs_t> rover,
                              SolveConfig& config);

/// Replaces `satellites` by those of the epoch that have a selected signal.
void ExtractEpochObservations(const SignalSelection& selection, const EpochObs_t& epoch,
                              std::vector<SatelliteSignals>& satellites);

} // namespace mostrane
