#include "trajectory/RangePositions.h"

#include "OrderStatistics.h"
#include "baseline/SolverInput.h"
#include "baseline/SolverRun.h"
#include "baseline/StationPosition.h"
#include "gnss/LocalFrame.h"

namespace Gorvath {

using namespace JqAlgorithm::Gnss;

RangePositions::RangePositions(const TrajectoryTask& task, const TrajectoryInput& input)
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

Triple RangePositions::BaseMark()
{
    return BetterPosition(m_task.base.position, m_input.base, m_navigation, m_config)
        .value_or(m_task.base.position);
}

bool RangePositions::RoverClimbsAbove(const Triple& position)
{
    constexpr std::size_t EpochsUsed = 20;
    constexpr double LowestClimb = 30;
    std::vector<double> climbs;
    const std::span<const ObservationEpoch> epochs = m_input.rover;
    for (std::size_t i = 0; i < epochs.size(); i += epochs.size() / EpochsUsed + 1)
        if (const auto rover = PositionFromRanges(epochs.subspan(i, 1), m_navigation, m_config))
            climbs.push_back(LocalDifference(*rover, position, {})[2]);
    return JqAlgorithm::MedianOf(std::move(climbs)) > LowestClimb;
}

} // namespace Gorvath
