#include "baseline/StationPosition.h"

#include "baseline/SolverInput.h"
#include "gnss/Matrix3.h"

namespace Gorvath {
namespace {

/// How far ranges may lead astray: twice the worst seen. With one band they keep whatever the
/// ionosphere's model misses.
double ErrorOfRanges(std::span<const ObservationEpoch> epochs)
{
    constexpr double WithTwoBands = 8, WithOneBand = 15;
    const auto arePair = [](const Measurement& a, const Measurement& b) {
        return a.satellite == b.satellite && SignalOf(a.code).band != SignalOf(b.code).band;
    };
    const bool hasPairs = std::ranges::any_of(epochs, [&](const ObservationEpoch& epoch) {
        return std::ranges::adjacent_find(epoch.measurements, arePair) != epoch.measurements.end();
    });
    return hasPairs ? WithTwoBands : WithOneBand;
}

} // namespace

std::optional<std::array<double, 3>> PositionFromRanges(std::span<const ObservationEpoch> epochs,
                                                        BroadcastRecords& navigation,
                                                        const StaticConfig_t& config)
{
    constexpr std::size_t EpochsUsed = 100;
    std::vector<EpochObs_t> records;
    for (std::size_t i = 0; i < epochs.size(); i += epochs.size() / EpochsUsed + 1) {
        EpochObs_t& record = records.emplace_back();
        record.time = epochs[i].time;
        for (const Measurement& measurement : epochs[i].measurements)
            AddSignal(measurement, record);
    }
    double position[3];
    if (!StaticAPI::ComputePointPosition(config, {{int(records.size()), records.data()}},
                                         navigation.View(), position))
        return {};
    return std::to_array(position);
}

std::optional<std::array<double, 3>> BetterPosition(const std::array<double, 3>& given,
                                                    std::span<const ObservationEpoch> epochs,
                                                    BroadcastRecords& navigation,
                                                    const StaticConfig_t& config)
{
    using namespace JqAlgorithm::Gnss;
    const auto measured = PositionFromRanges(epochs, navigation, config);
    return measured && Length(*measured - given) >= ErrorOfRanges(epochs) ? measured : std::nullopt;
}

bool RangesRuleOut(const std::array<double, 3>& baseline, std::span<const ObservationEpoch> base,
                   std::span<const ObservationEpoch> rover, BroadcastRecords& navigation,
                   const StaticConfig_t& config)
{
    using namespace JqAlgorithm::Gnss;
    const auto from = PositionFromRanges(base, navigation, config);
    const auto to = PositionFromRanges(rover, navigation, config);
    return from && to &&
           Length(*to - *from - baseline) > ErrorOfRanges(base) + ErrorOfRanges(rover);
}

} // namespace Gorvath
