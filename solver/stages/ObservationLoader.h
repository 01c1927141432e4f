#pragma once

#include "stages/StaticSolve.h"

namespace mostrane {

struct EpochPair {
    const EpochObs_t* base;
    const EpochObs_t* rover;
};

/// The epochs that both receivers have, thinned to `interval` seconds. Time tags may differ by half
/// the faster receiver's step; an epoch whose tag is no time is passed over.
std::vector<EpochPair> PairEpochs(std::span<const EpochObs_t> base,
                                  std::span<const EpochObs_t> rover, double interval);

/// Fills the solver's single-difference epochs, with the flags and spans that follow from them.
/// The caller's arrays are read in place. A stop leaves the work unfinished.
void LoadObservations(std::span<const EpochObs_t> base, std::span<const EpochObs_t> rover,
                      StaticSolve& solver);

} // namespace mostrane
