#include "StaticAPI.h"

#include "stages/CallerArrays.h"
#include "stages/ExportedRecords.h"
#include "stages/NavigationLoader.h"
#include "stages/ObservationLoader.h"
#include "stages/PhaseJumps.h"
#include "stages/PointPosition.h"
#include "stages/SolveProgress.h"

using namespace mostrane;

namespace {

void InstallKlobuchar(const StaticConfig_t& config)
{
    const KlobucharParameters given{std::to_array(config.klobucharAlpha),
                                    std::to_array(config.klobucharBeta)};
    // One NaN would spoil every later solution of the process.
    const auto isFinite = [](double value) { return std::isfinite(value); };
    if ((given.alpha[0] != 0 || given.beta[0] != 0) && std::ranges::all_of(given.alpha, isFinite) &&
        std::ranges::all_of(given.beta, isFinite))
        SetKlobucharParameters(given);
}

bool Configure(StaticSolve& solver, StaticConfig_t& config)
{
    InstallKlobuchar(config);
    if (CheckStations(&config.base, &config.rover) != 1)
        return false;
    solver.SetStations(config.rover, config.base);
    if (config.bdsOnly) {
        std::ranges::fill(config.useSystem, 0);
        config.useSystem[SlotBds] = 1;
    }
    SolveConfig settings = SharedSettings(config);
    settings.tropoModel = config.tropoModel ? TropoSaastamoinen : TropoHopfield;
    settings.bdsFreq2 = config.bdsB3Second ? 3 : 2;
    solver.ApplyConfig(settings);
    ApplySatelliteRules(config, solver.configured);
    return true;
}

/// For what works with the orbits alone, without a solution.
SolveConfig LoadSky(const StaticConfig_t& config, const StaticNav_t& nav)
{
    InstallKlobuchar(config);
    LoadNavigation(nav, false);
    SolveConfig settings;
    std::ranges::transform(config.useSystem, settings.useSystem.begin(),
                           [](int use) { return use != 0; });
    return settings;
}

/// Takes either kind of observations.
STATIC_SOLVE_STATUS Solve(StaticSolve* solver, StaticConfig_t& config, const auto& base,
                          const auto& rover, const StaticNav_t& nav, StaticResult_t& result)
{
    if (!solver)
        return STATIC_NOT_SOLVED;
    solver->state = STATIC_NOT_SOLVED;
    try {
        if (!Configure(*solver, config))
            return STATIC_NOT_SOLVED;
        const int code = RunStaticSolution(base, rover, {&nav, 1}, solver);
        if (code != STATIC_NOT_SOLVED)
            ExportRun(*solver, code, result);
        return STATIC_SOLVE_STATUS(code);
    } catch (...) {
        solver->state = STATIC_NOT_SOLVED;
        return STATIC_NOT_SOLVED;
    }
}

} // namespace

StaticAPI::StaticAPI() : m_solver(nullptr)
{
    try {
        m_solver = new StaticSolve;
    } catch (...) { // out of memory: every run returns STATIC_NOT_SOLVED
    }
}

StaticAPI::~StaticAPI()
{
    delete m_solver;
}

void StaticAPI::InitSolveConfig(StaticConfig_t& config)
{
    config = {};
    std::ranges::fill(config.useSystem, 1);
    config.reservedSwitch = 1;
    config.elevationMask = 15;
    config.interval = 30;
    config.minPeriodEpochs = 10;
    config.outlierFactor = 3.5;
    config.slipCeiling = 0.25;
    config.ratioThreshold = 2;
    std::ranges::copy(std::array{25.0, 10.0, 10.0}, config.reservedThresholds);
    config.phaseNoise = 0.01;
    config.periodLength = 10800;
    config.singleFreqMaxBaseline = 10000;
    config.singleFreqArMaxBaseline = 30000;
    config.tropoModel = TropoSaastamoinen;
    config.pressure = 1013.25;
    config.temperature = 18;
    config.humidity = 50;
    config.bdsB3Second = 1;
    std::ranges::fill(config.excluded, SatelliteId_t{0, -1});
    std::ranges::fill(config.globalRefs, SatelliteId_t{0, -1});
}

STATIC_SOLVE_STATUS StaticAPI::StaticSolveRun(StaticConfig_t& config, const StaticObs_t& base,
                                              const StaticObs_t& rover, const StaticNav_t& nav,
                                              StaticResult_t& result)
{
    return Solve(m_solver, config, Records(base.epochs, base.epochCount),
                 Records(rover.epochs, rover.epochCount), nav, result);
}

STATIC_SOLVE_STATUS StaticAPI::StaticSolveRun(StaticConfig_t& config, const EpochFeed_t& base,
                                              const EpochFeed_t& rover, const StaticNav_t& nav,
                                              StaticResult_t& result)
{
    return Solve(m_solver, config, base, rover, nav, result);
}

bool StaticAPI::ComputePointPosition(const StaticConfig_t& config, const StaticObs_t& observations,
                                     const StaticNav_t& nav, double (&position)[3])
{
    try {
        const auto found = PointPosition(Records(observations.epochs, observations.epochCount),
                                         LoadSky(config, nav));
        for (int axis = 0; found && axis < 3; ++axis)
            position[axis] = (*found)[axis];
        return found.has_value();
    } catch (...) { // out of memory
        return false;
    }
}

bool StaticAPI::FindPhaseJumps(
    const StaticConfig_t& config, const EpochFeed_t& observations, const StaticNav_t& nav,
    void (*found)(void* context, std::int32_t epoch, const SatelliteId_t& satellite), void* context)
{
    try {
        const EpochSource epochs(observations);
        PhaseJumps jumps(FirstEpochs(epochs), LoadSky(config, nav));
        for (int i = 0; i < epochs.count(); ++i) {
            for (const int sat : jumps.Next(epochs.Read(i))) {
                int prn = 0;
                const SatelliteSystem system = SatSys(sat, &prn);
                found(context, i, {std::uint8_t(system), prn});
            }
        }
        return true;
    } catch (...) {
        return false;
    }
}

FixVerdict_t StaticAPI::GetFixVerdict() const
{
    if (!m_solver)
        return {};
    const SolveResultFixed& fixed = m_solver->results.GetFixedResult(m_solver->results.mode);
    return {fixed.ratio, fixed.doubt};
}

Standstill_t StaticAPI::GetStandstill() const
{
    return m_solver ? m_solver->standstill : Standstill_t{};
}

STATIC_SOLVE_STATUS StaticAPI::GetSolveState(int& total, int& step)
{
    total = step = 0;
    if (!m_solver)
        return STATIC_NOT_SOLVED;
    const int state = m_solver->state; // before the mode, which a run sets first
    const SolveProgress progress = ProgressOf(state, m_solver->mode);
    total = SolveProgress::Total;
    step = progress.step;
    return STATIC_SOLVE_STATUS(progress.reached);
}

void StaticAPI::StopStaticSolve()
{
    if (m_solver)
        m_solver->stopFlag = 1;
}

void StaticAPI::FreeStaticResult(StaticResult_t& result)
{
    FreeExportedRun(result);
}

void StaticAPI::OpenLog(const char*, int) {}
