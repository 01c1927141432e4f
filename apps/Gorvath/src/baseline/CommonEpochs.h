#pragma once

#include "cache/CacheAsset.h"

#include <span>

namespace Gorvath {

/// GPS-scale seconds.
struct Period {
    double start = 0;
    double end = 0;
};

/// The epochs that two stations share: `base[i]` belongs to `rover[i]`, in time order. Of each band
/// of a system, a station keeps only the signal that it tracked most.
struct CommonEpochs {
    std::vector<ObservationEpoch> base;
    std::vector<ObservationEpoch> rover;
    Period period;
    double interval = 0; // as asked for, or longer when the two files have no such step in common

    std::size_t size() const { return base.size(); }
    /// One time for both tags, inside the period.
    double TimeOf(std::size_t index) const;
};

/// Indexes into the two lists of time tags.
struct EpochPair {
    std::size_t base = 0;
    std::size_t rover = 0;

    bool operator==(const EpochPair&) const = default;
};

/// Pairs the tags of the period that differ only by the receivers' clocks, and thins the pairs to
/// the interval. The tags may be out of order or repeated.
std::vector<EpochPair> PairEpochs(std::span<const double> base, std::span<const double> rover,
                                  Period period, double interval);

/// Never holds more of the files than it returns.
CommonEpochs ReadCommonEpochs(const AssetReader& base, const AssetReader& rover, Period period,
                              double interval);

} // namespace Gorvath
