#pragma once

#include "baseline/BroadcastRecords.h"
#include "rinex/ObservationEpoch.h"

#include <optional>
#include <span>

namespace Gorvath {

/// Where the antenna of a station at rest stood (Earth-fixed X, Y, Z), from its own ranges: good to
/// a few metres. Nothing when they don't tell. Takes the systems and the ionosphere of `config`,
/// and milliseconds, however long the session is.
std::optional<std::array<double, 3>> PositionFromRanges(std::span<const ObservationEpoch> epochs,
                                                        BroadcastRecords& navigation,
                                                        const StaticConfig_t& config);

/// The same, but only when the given position lies too far from it to be right. One that fits the
/// ranges may be known to the centimetre.
std::optional<std::array<double, 3>> BetterPosition(const std::array<double, 3>& given,
                                                    std::span<const ObservationEpoch> epochs,
                                                    BroadcastRecords& navigation,
                                                    const StaticConfig_t& config);

/// Whether the ranges of both stations rule out that the rover stands there, seen from the base.
bool RangesRuleOut(const std::array<double, 3>& baseline, std::span<const ObservationEpoch> base,
                   std::span<const ObservationEpoch> rover, BroadcastRecords& navigation,
                   const StaticConfig_t& config);

} // namespace Gorvath
