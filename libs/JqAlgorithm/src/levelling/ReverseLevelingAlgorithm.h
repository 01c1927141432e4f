#pragma once

#include "levelling/Dl502Records.h"
#include "levelling/ReverseLevelingRecords.h"

#include <cstdint>
#include <span>

namespace JqAlgorithm {

class IReverseLevelingAlgorithm {
public:
    virtual ~IReverseLevelingAlgorithm() = default;

    /// What is wrong with the first segment that can't be used; empty when all can.
    virtual std::string
    CheckSegments(std::span<const JqDomain::LevelingSegment> segments) const = 0;

    /// For checked segments: every forward station followed by its return station, numbered from
    /// 1. One seed always gives the same readings.
    virtual std::vector<JqDomain::Dl502Station>
    GenerateStations(std::span<const JqDomain::LevelingSegment> segments,
                     std::uint32_t seed) const = 0;
};

/// Simulates a round-trip levelling. Each run adds up to its segment's height difference, but for
/// a scatter of some tenths of a millimetre per station. Holds no state: any thread may use it.
class ReverseLevelingAlgorithm final : public IReverseLevelingAlgorithm {
public:
    std::string CheckSegments(std::span<const JqDomain::LevelingSegment> segments) const override;
    std::vector<JqDomain::Dl502Station>
    GenerateStations(std::span<const JqDomain::LevelingSegment> segments,
                     std::uint32_t seed) const override;
};

} // namespace JqAlgorithm
