#include "StaticSolveInterface.h"

#include "stages/CallerArrays.h"
#include "stages/ExportedRecords.h"

using namespace mostrane;

namespace {

StaticSolve* SolverOf(std::uint64_t* handle)
{
    return reinterpret_cast<StaticSolve*>(handle);
}

int Configure(StaticSolve& solver, SolConfig_t* config, const StationInfo_t* base,
              const StationInfo_t* rover)
{
    if (!config)
        return 0;
    SolveConfig settings = SharedSettings(*config);
    settings.galileoFreq1 = config->galileoFreq1;
    settings.galileoFreq2 = config->galileoFreq2;
    settings.bdsFreq1 = config->bdsFreq1;
    settings.bdsFreq2 = config->bdsFreq2;
    const int status = CheckStations(base, rover);
    if (status == 1) {
        solver.SetStations(*rover, *base);
        solver.ApplyConfig(settings);
    }
    return status;
}

StaticNav_t NavigationOf(const NavBodyData_Static_t* body)
{
    StaticNav_t nav{};
    if (body) {
        std::ranges::copy(body->count, nav.count);
        nav.records = body->records;
    }
    return nav;
}

} // namespace

std::uint64_t* InitStaticSolve(SolConfig_t* config, StationInfo_t* base, StationInfo_t* rover,
                               int* status)
{
    StaticSolve* solver = nullptr;
    int outcome = 0;
    try {
        solver = new StaticSolve;
        outcome = Configure(*solver, config, base, rover);
    } catch (...) { // out of memory: the status stays 0
    }
    if (status)
        *status = outcome;
    return reinterpret_cast<std::uint64_t*>(solver);
}

int GetStaticSolveResult(const Static_Obs_t* base, const Static_Obs_t* rover,
                         const NavBodyData_Static_t* firstNav,
                         const NavBodyData_Static_t* secondNav, std::uint64_t* handle,
                         SolResult_t* result, Static_Message_t* message)
{
    StaticSolve* const solver = SolverOf(handle);
    const StaticNav_t navigation[] = {NavigationOf(firstNav), NavigationOf(secondNav)};
    const auto epochsOf = [](const Static_Obs_t* observations) {
        return observations ? Records(observations->epochs, observations->epochCount)
                            : std::span<const EpochObs_t>();
    };
    const int code = RunStaticSolution(epochsOf(base), epochsOf(rover), navigation, solver);
    if (!solver || !result || !message)
        return code;
    if (const SolveResultFixed* fixed = FinalSolution(*solver, code)) {
        ExportFixedSolution(*fixed, solver->basePosition, *result);
        AppendRows(fixed->ambiguities, *message);
        message->ambiguityCount = solver->ambiguities.count();
        result->qualityScore = QualityScore(fixed->TrustedRatio(), *message);
    }
    return code;
}

void FreeStaticSolve(std::uint64_t* handle)
{
    delete SolverOf(handle);
}
