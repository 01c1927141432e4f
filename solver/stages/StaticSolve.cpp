#include "stages/StaticSolve.h"

#include "stages/NavigationLoader.h"
#include "stages/ObservationLoader.h"

namespace mostrane {
namespace {

/// Also for a position that is not a number.
bool IsUnderground(const XYZPosition& position)
{
    return !(position.Length() >= 6.0e6);
}

bool IsInSpace(const XYZPosition& position)
{
    return position.Length() > 6.5e6;
}

PhaseCentres PhaseCentresOf(const StationInfo_t& station)
{
    return {station.antennaHeight + station.pcoFreq1[2],
            station.antennaHeight + station.pcoFreq2[2]};
}

void NormalizeSignalChoices(int& first, int& second, int choices)
{
    if (second < 1 || second > choices || second == first)
        second = 2;
    if (first < 1 || first > choices)
        first = 1;
}

int LoadAndSolve(const EpochSource& base, const EpochSource& rover,
                 std::span<const StaticNav_t> navigation, StaticSolve& solver)
{
    const bool precise = solver.config.usePreciseEphemeris == 1;
    if (base.count() == 0)
        return STATIC_NO_BASE_DATA;
    if (rover.count() == 0)
        return STATIC_NO_ROVER_DATA;
    if (std::ranges::none_of(navigation, [&](const auto& nav) { return HasOrbits(nav, precise); }))
        return STATIC_NO_EPHEMERIS;
    if (IsUnderground(solver.basePosition)) // the stations were refused
        return STATIC_NOT_SOLVED;

    for (const StaticNav_t& nav : navigation)
        LoadNavigation(nav, precise);
    LoadObservations(base, rover, solver);
    return solver.IsStopped() ? STATIC_NOT_SOLVED : solver.SolvePipeline();
}

} // namespace

int CheckStations(const StationInfo_t* base, const StationInfo_t* rover)
{
    if (!base || IsUnderground(XYZPosition(base->position)))
        return -1;
    if (!rover || IsUnderground(XYZPosition(rover->position)))
        return -2;
    if (IsInSpace(XYZPosition(base->position)))
        return -1;
    return IsInSpace(XYZPosition(rover->position)) ? -2 : 1;
}

void StaticSolve::SetStations(const StationInfo_t& rover, const StationInfo_t& base)
{
    configured.roverPosition = XYZPosition(rover.position);
    configured.basePosition = XYZPosition(base.position);
    configured.roverAntenna = PhaseCentresOf(rover);
    configured.baseAntenna = PhaseCentresOf(base);
}

void StaticSolve::ApplyConfig(const SolveConfig& settings)
{
    constexpr int MoreEpochsThanAnySession = 100'000'000; // leaves room to compute with it
    SolveConfig& applied = configured.config = settings;
    applied.minPeriodEpochs = std::clamp(applied.minPeriodEpochs, 0, MoreEpochsThanAnySession);
    if (applied.modeRequest < ModeL1 || applied.modeRequest > ModeLc)
        applied.modeRequest = ModeNone;
    NormalizeSignalChoices(applied.galileoFreq1, applied.galileoFreq2, 5);
    NormalizeSignalChoices(applied.bdsFreq1, applied.bdsFreq2, 3);
    SetMeteoParameters(applied.temperature, applied.pressure, applied.humidity);
}

int StaticSolve::SolvePipeline()
{
    SelectMode();
    BuildZenithDelaySpans();
    if ((state = SplitPeriods()) != STATIC_PERIODS_SPLIT)
        return state;
    if ((state = Preprocess()) != STATIC_PREPROCESSED)
        return state;
    if ((state = SolveTripleDifference()) != STATIC_TRIPLE_DIFFERENCE_SUCCEEDED)
        return state;

    DetectCycleSlips();
    if (IsStopped())
        return STATIC_NOT_SOLVED;
    BuildGlonassAmbiguities();
    ClassifyAmbiguities();

    state = mode == ModeLc ? SolveLcCascade() : SolveModeCascade();
    CheckStandstill();
    return state;
}

int RunStaticSolution(const EpochSource& base, const EpochSource& rover,
                      std::span<const StaticNav_t> navigation, StaticSolve* solver)
{
    if (!solver)
        return STATIC_NOT_SOLVED;
    solver->state = STATIC_NOT_SOLVED;
    solver->mode = ModeNone;
    int code = STATIC_NOT_SOLVED;
    try {
        static_cast<SolveData&>(*solver) = SolveData();
        static_cast<SolveSetup&>(*solver) = solver->configured;
        solver->atmosphere.tropoModel = solver->config.tropoModel;
        code = LoadAndSolve(base, rover, navigation, *solver);
    } catch (...) {
        solver->state = STATIC_NOT_SOLVED;
    }
    solver->epochs = SDObsDataList(); // by far the largest part, and no result needs it
    solver->epochMemory.reset();
    return code;
}

} // namespace mostrane
