#pragma once

#include "gnss/GpsTime.h"
#include "gnss/Project.h"

// Made-up observation records and solutions for tests of baseline tasks.
namespace JqTest {

/// 2024-05-01 08:07:30 UTC on the GPS scale.
inline constexpr double SessionStart = 1714550850 + 18;

/// Near 30° N, 114° E.
inline constexpr JqDomain::Gnss::Triple SitePosition{-2248562.1597, 5050353.2992, 3170398.7353};

/// Its id is the station's name in front of "-file"; the times count from SessionStart.
inline JqDomain::Gnss::ObservationFile StaticFile(const std::string& station, double start = 0,
                                                  double end = 3600)
{
    JqDomain::Gnss::ObservationFile file;
    file.id = station + "-file";
    file.station = station;
    file.name = station + ".24o";
    file.cacheId = station + "-cache";
    file.version = "3.04";
    file.startGps = SessionStart + start;
    file.endGps = SessionStart + end;
    file.interval = 5;
    file.hasPosition = true;
    file.position = SitePosition;
    return file;
}

/// Record point n is called station + n, and lasts for ten seconds from second 100 n.
inline JqDomain::Gnss::ObservationFile KinematicFile(const std::string& station, int points = 0)
{
    auto file = StaticFile(station);
    file.mode = "动态";
    for (int n = 1; n <= points; ++n)
        file.occupations.push_back({.station = station + std::to_string(n),
                                    .startGps = SessionStart + 100 * n,
                                    .endGps = SessionStart + 100 * n + 10});
    return file;
}

/// A static solution that passes every check.
inline JqDomain::Gnss::Baseline GoodSolution(const JqDomain::Gnss::Triple& delta = {300, 400, 0})
{
    return {.delta = delta,
            .covariance = {4e-6, 1e-6, 0, 9e-6, 0, 4e-6},
            .observationMode = "Static",
            .solutionStatus = "Fixed",
            .hasRatio = true,
            .ratio = 9,
            .hasRms = true,
            .rms = 0.004,
            .satellites = 12,
            .fixedEpochs = 300};
}

/// Makes the solution the task's current result.
inline void Solve(JqDomain::Gnss::BaselineTask& task,
                  const JqDomain::Gnss::Baseline& solution = GoodSolution())
{
    task.result = solution;
    task.result.id = task.id;
    task.result.from = task.from;
    task.result.to = task.to;
    task.result.observationStart = JqDomain::Gnss::GpsSecondsToUtcText(task.startGps);
    task.result.observationEnd = JqDomain::Gnss::GpsSecondsToUtcText(task.endGps);
    task.result.observationStart.pop_back(); // the zone letter
    task.result.observationEnd.pop_back();
    task.hasResult = task.current = true;
    task.state = "已完成";
}

} // namespace JqTest
