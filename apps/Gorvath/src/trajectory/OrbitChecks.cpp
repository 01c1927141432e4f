#include "trajectory/OrbitChecks.h"

#include "Errors.h"
#include "OrderStatistics.h"
#include "baseline/SolverInput.h"
#include "baseline/SolverRun.h"
#include "baseline/StationPosition.h"
#include "gnss/LocalFrame.h"

namespace Gorvath {

using namespace JqAlgorithm::Gnss;

namespace {

void MarkJumps(std::vector<ObservationEpoch>& epochs, BroadcastRecords& navigation,
               const StaticConfig_t& config)
{
    std::vector<TimeStamp> times;
    for (const ObservationEpoch& epoch : epochs)
        times.push_back(epoch.time);
    const auto read = [](const void* all, std::int32_t index, EpochObs_t& record) {
        for (const auto& measurement :
             (*static_cast<const std::vector<ObservationEpoch>*>(all))[index].measurements)
            AddSignal(measurement, record);
    };
    const auto mark = [](void* all, std::int32_t index, const SatelliteId_t& satellite) {
        for (auto& measurement :
             (*static_cast<std::vector<ObservationEpoch>*>(all))[index].measurements)
            measurement.mayHaveSlipped |= measurement.satellite == SatelliteOf(satellite);
    };
    const EpochFeed_t feed{int(times.size()), times.data(), read, &epochs};
    Require(StaticAPI::FindPhaseJumps(config, feed, navigation.View(), mark, &epochs), "内存不足");
}

} // namespace

OrbitChecks::OrbitChecks(const TrajectoryTask& task, TrajectoryInput& input)
    : m_task(task), m_input(input), m_config(SolverRun().config)
{
    ApplySettings(task.settings, m_config);
    for (const NavigationRecord& record : input.navigation.records)
        m_navigation.Add(record);
    if (const auto& klobuchar = input.navigation.klobuchar) {
        std::copy_n(klobuchar->begin(), 4, m_config.klobucharAlpha);
        std::copy_n(klobuchar->begin() + 4, 4, m_config.klobucharBeta);
    }
}

void OrbitChecks::MarkPhaseJumps()
{
    MarkJumps(m_input.rover, m_navigation, m_config);
    MarkJumps(m_input.base, m_navigation, m_config);
}

Triple OrbitChecks::BaseMark()
{
    return BetterPosition(m_task.base.position, m_input.base, m_navigation, m_config)
        .value_or(m_task.base.position);
}

bool OrbitChecks::RoverLeavesLevelOf(const Triple& position)
{
    constexpr std::size_t EpochsUsed = 20;
    constexpr double LeastDifference = 30;
    std::vector<double> heights;
    const std::span<const ObservationEpoch> epochs = m_input.rover;
    for (std::size_t i = 0; i < epochs.size(); i += epochs.size() / EpochsUsed + 1)
        if (const auto rover = PositionFromRanges(epochs.subspan(i, 1), m_navigation, m_config))
            heights.push_back(LocalDifference(*rover, position, {})[2]);
    return std::abs(JqAlgorithm::MedianOf(std::move(heights))) > LeastDifference;
}

} // namespace Gorvath
