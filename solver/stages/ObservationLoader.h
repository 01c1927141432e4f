#pragma once

#include "stages/StaticSolve.h"

namespace mostrane {

/// Positions in the two sources.
struct EpochPair {
    int base;
    int rover;
};

/// The epochs that both receivers have, thinned to `interval` seconds. Time tags may differ by half
/// the faster receiver's step; an epoch whose tag is no time is passed over.
std::vector<EpochPair> PairEpochs(const EpochSource& base, const EpochSource& rover,
                                  double interval);

/// As many as the choice of signals looks at.
std::vector<EpochObs_t> FirstEpochs(const EpochSource& source);

/// Fills the solver's single-difference epochs, with the flags and spans that follow from them.
/// A stop leaves the work unfinished.
void LoadObservations(const EpochSource& base, const EpochSource& rover, StaticSolve& solver);

} // namespace mostrane
