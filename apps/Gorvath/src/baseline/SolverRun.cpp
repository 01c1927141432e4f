#include "baseline/SolverRun.h"

#include "Errors.h"

#include <bit>
#include <future>

namespace Gorvath {

using namespace std::chrono_literals;

void SolverRun::Solve(std::span<EpochObs_t> base, std::span<EpochObs_t> rover,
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
        return m_solver.StaticSolveRun(config, {{int(base.size()), base.data()}},
                                       {{int(rover.size()), rover.data()}}, navigation, m_result);
    });
    while (running.wait_for(100ms) != std::future_status::ready)
        watch();
    m_state = running.get();
    exchange.ThrowIfCanceled();
    Require(m_result.floatSolution.solution.degreesOfFreedom > 0, "基线解算失败：" + StateText());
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

QString SolverRun::StateText() const
{
    char text[256] = "";
    return GetStaticSolveState(m_state, text);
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
