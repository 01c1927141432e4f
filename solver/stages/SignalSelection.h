#pragma once

#include "StaticSolveInterface.h"
#include "foundation/ZDObsData.h"
#include "stages/SolveConfig.h"

namespace mostrane {

/// The signal code that feeds each value of SatelliteSignals, or 0; for GPS, GLONASS, BDS, Galileo
/// and QZSS. A receiver keeps one code per band, since two codes may differ by part of a cycle.
using SignalSelection = std::array<std::array<int, 5>, 5>;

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
