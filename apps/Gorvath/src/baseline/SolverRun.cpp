#include "baseline/SolverRun.h"

#include "Errors.h"
#include "rinex/ObservationEpoch.h"

#include <bit>
#include <future>
#include <iostream>

namespace Gorvath {

using namespace std::chrono_literals;

namespace {

EpochObs_t ReadEpoch(const EpochFeed_t& feed, int index)
{
    EpochObs_t epoch{.time = feed.times[index]};
    feed.read(feed.context, index, epoch);
    return epoch;
}

int CommonSatellites(const EpochObs_t& base, const EpochObs_t& rover)
{
    const auto satellitesOf = [](const EpochObs_t& epoch) {
        return std::span(epoch.satellites, epoch.satelliteCount);
    };
    return int(std::ranges::count_if(satellitesOf(rover), [&](const SatelliteObs_t& satellite) {
        return std::ranges::any_of(satellitesOf(base), [&](const SatelliteObs_t& other) {
            return satellite.system == other.system && satellite.prn == other.prn;
        });
    }));
}

/// Without orbits no ranges give a position. For half of the session they suffice.
bool HasOrbits(const EpochFeed_t& station, const StaticConfig_t& config,
               const StaticNav_t& navigation)
{
    constexpr int EpochsTried = 10;
    int tried = 0, positioned = 0;
    for (int i = 0; i < station.epochCount; i += station.epochCount / EpochsTried + 1) {
        EpochObs_t epoch = ReadEpoch(station, i);
        double position[3];
        ++tried;
        positioned += StaticAPI::ComputePointPosition(config, {{1, &epoch}}, navigation, position);
    }
    return 2 * positioned >= tried;
}

/// Why a run may have ended without a solution, and what the user can do. The solver's state says
/// only how far it came.
QString ExplainFailure(STATIC_SOLVE_STATUS state, const EpochFeed_t& base, const EpochFeed_t& rover,
                       const StaticConfig_t& config, const StaticNav_t& navigation)
{
    constexpr int FewestSatellites = 4, FewestEpochs = 10;
    const int usable = int(TimesWithSatellites(FewestSatellites, base, rover).size());
    if (2 * usable < base.epochCount)
        return "基线解算失败：两站共同观测的卫星不足 4 颗，请检查卫星系统设置和被排除的卫星";
    if (usable < FewestEpochs)
        return "基线解算失败：时段过短，请减小采样间隔";
    if (!HasOrbits(base, config, navigation) && !HasOrbits(rover, config, navigation))
        return "基线解算失败：导航文件不含处理时段的星历，请导入同日导航文件";
    if (state <= STATIC_NO_REFERENCE_SATELLITE)
        return "基线解算失败：连续的共同观测不足，请减小采样间隔或降低截止高度角";
    return NotStaticMessage;
}

} // namespace

void SolverRun::Solve(const EpochFeed_t& base, const EpochFeed_t& rover,
                      const StaticNav_t& navigation, Exchange& exchange)
{
    constexpr int FirstPercent = 30, LastPercent = 90;
    int percent = FirstPercent;
    const auto watch = [&] {
        int total = 0, step = 0;
        m_solver.GetSolveState(total, step);
        percent = std::max(percent,
                           FirstPercent + (LastPercent - FirstPercent) * step / std::max(total, 1));
        exchange.Report(percent, "正在解算基线");
        if (exchange.IsCanceled())
            m_solver.StopStaticSolve();
    };
    watch();
    auto running = std::async(std::launch::async, [&] {
        return m_solver.StaticSolveRun(config, base, rover, navigation, m_result);
    });
    while (running.wait_for(100ms) != std::future_status::ready)
        watch();
    m_state = running.get();
    exchange.ThrowIfCanceled();
    if (m_result.floatSolution.solution.degreesOfFreedom > 0)
        return;
    char code[256] = "";
    std::cerr << GetStaticSolveState(m_state, code) << '\n';
    ThrowRuntimeError(ExplainFailure(m_state, base, rover, config, navigation));
}

bool SolverRun::IsFixed() const
{
    return (m_state == STATIC_L1_FIXED_SUCCEEDED || m_state == STATIC_LC_FIXED_SUCCEEDED) &&
           m_result.fixedSolution.solution.ratio > config.ratioThreshold;
}

const SolResult_t& SolverRun::Solution() const
{
    return (IsFixed() ? m_result.fixedSolution : m_result.floatSolution).solution;
}

const ResidualSet_t& SolverRun::Residuals() const
{
    return IsFixed() ? m_result.fixedResiduals : m_result.floatResiduals;
}

std::vector<double> TimesWithSatellites(int fewest, const EpochFeed_t& base,
                                        const EpochFeed_t& rover)
{
    std::vector<double> times;
    for (int i = 0; i < base.epochCount; ++i)
        if (CommonSatellites(ReadEpoch(base, i), ReadEpoch(rover, i)) >= fewest)
            times.push_back(SecondsOf(base.times[i]));
    return times;
}

QString EngineName()
{
    char text[31] = "";
    return "Mostrane " + QString(GetStaticSolveLibVersion(text)).section(' ', 0, 0);
}

Satellite SatelliteOf(const SatelliteId_t& id)
{
    return {std::uint8_t(std::countr_zero(id.system)), std::uint8_t(id.prn)};
}

std::span<const ResidualSeries_t> SeriesOf(const ResidualSet_t& set)
{
    return {set.satellites, std::size_t(set.satelliteCount)};
}

std::span<const ResidualSample_t> SamplesOf(const ResidualSeries_t& series)
{
    return {series.samples, std::size_t(series.sampleCount)};
}

} // namespace Gorvath
