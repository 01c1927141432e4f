#pragma once

#include "levelling/Dl502Records.h"
#include "levelling/ReverseLevelingRecords.h"

#include <cstdint>
#include <span>

namespace JqAlgorithm {

/// Simulates a round-trip levelling. Each run adds up to its segment's height difference, but for a
/// scatter of some tenths of a millimetre per station.
class ReverseLevelingAlgorithm {
public:
    /// What is wrong with the first segment that can't be used; empty when all can.
    static std::string CheckSegments(std::span<const JqDomain::LevelingSegment> segments);

    /// For checked segments: every forward station followed by its return station, numbered from
    /// 1. One seed always gives the same readings.
    static std::vector<JqDomain::Dl502Station>
    GenerateStations(std::span<const JqDomain::LevelingSegment> segments, std::uint32_t seed);
};

} // namespace JqAlgorithm
