#pragma once

#include "StaticAPI.h"
#include "rinex/Signals.h"
#include "worker/Exchange.h"

#include <span>

namespace Gorvath {

/// Why there is no solution, or an impossible one.
inline constexpr char NotStaticMessage[] =
    "基线解算失败：该文件可能为动态观测，请将类型改为动态；若仪器未动，则遮挡过多，"
    "请减小采样间隔，或在基线处理设置中只取观测较好的时段";

/// One solution by the library Mostrane, and what may be read from it.
class SolverRun {
public:
    SolverRun() { m_solver.InitSolveConfig(config); }
    ~SolverRun() { m_solver.FreeStaticResult(m_result); }

    StaticConfig_t config;

    /// Reports progress and heeds a cancel meanwhile. Throws the user's message unless there is at
    /// least a float solution.
    void Solve(const EpochFeed_t& base, const EpochFeed_t& rover, const StaticNav_t& navigation,
               Exchange& exchange);

    /// The integers of the final mode passed the ratio test.
    bool IsFixed() const;
    /// Of the fixed solution if it passed, otherwise of the float solution.
    const SolResult_t& Solution() const;
    const ResidualSet_t& Residuals() const;

    const StaticResult_t& Result() const { return m_result; }
    FixVerdict_t Verdict() const { return m_solver.GetFixVerdict(); }
    Standstill_t Standstill() const { return m_solver.GetStandstill(); }

private:
    StaticAPI m_solver;
    StaticResult_t m_result{};
    STATIC_SOLVE_STATUS m_state = STATIC_NOT_SOLVED;
};

/// Of the epochs in which both stations observed at least so many satellites.
std::vector<double> TimesWithSatellites(int fewest, const EpochFeed_t& base,
                                        const EpochFeed_t& rover);

/// "Mostrane" and its version.
QString EngineName();

/// Takes what isn't "none".
Satellite SatelliteOf(const SatelliteId_t& id);

std::span<const ResidualSeries_t> SeriesOf(const ResidualSet_t& set);
std::span<const ResidualSample_t> SamplesOf(const ResidualSeries_t& series);

} // namespace Gorvath
