#include "MovedSession.h"
#include "SessionVariety.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <optional>

// How often a receiver that moved during the session goes unnoticed, and how often one that stood
// still is suspected. Sessions with such a mistake are listed.
//
//     Benchmark.moves [sessions a case] [case, such as "still"] [threads] [first session]
//                     [base.o rover.o navigation.n]
//
// "low-cost" runs all cases with receivers of one frequency. With three RINEX 2 files of a real
// pair its hour is cut up; otherwise the sky is simulated.

namespace {

using namespace GnssSimulator;

constexpr Case Cases[] = {
    {.name = "still"},
    {.name = "still-waves", .isDisturbed = true},
    {.name = "still-trees", .hidden = 0.3},
    {.name = "still-paused", .manner = Manner::Restarted, .longestPause = 15},
    {.name = "still-paused-waves",
     .manner = Manner::Restarted,
     .longestPause = 15,
     .isDisturbed = true},
    {"bumped", Manner::Bumped, 0.05},
    {"bumped", Manner::Bumped, 0.07},
    {"bumped", Manner::Bumped, 0.1},
    {"bumped", Manner::Bumped, 0.2},
    {"bumped", Manner::Bumped, 0.35},
    {"bumped", Manner::Bumped, 0.6},
    {"bumped", Manner::Bumped, 1},
    {"shaken", Manner::Shaken, 0.05},
    {"shaken", Manner::Shaken, 0.1},
    {"shaken", Manner::Shaken, 0.2},
    {"shaken", Manner::Shaken, 0.5},
    {"shaken", Manner::Shaken, 1},
    {"restarted", Manner::Restarted, 0.05},
    {"restarted", Manner::Restarted, 0.1},
    {"restarted", Manner::Restarted, 0.2},
    {"restarted", Manner::Restarted, 0.5},
    {"restarted", Manner::Restarted, 1},
    {"restarted", Manner::Restarted, 5, 0.12, 0.97},
    {"carried-off", Manner::CarriedOff, 0, 0.1, 0.97},
    {"carried-in", Manner::CarriedIn, 0, 0.03, 0.9},
    {"taken-along", Manner::TakenAlong, 100, 0.1, 0.9},
    {"unpacked", Manner::Unpacked, 50, 0.02, 0.08},
};

struct Outcome {
    bool isFixed = false, isSuspected = false;
    double error = 0; // of the fixed solution, from the rover's mark
    int session = 0;
    double minutes = 0, moment = 0;
};

Outcome Solve(const MovedSession& session)
{
    StaticAPI solver;
    StaticConfig_t config = session.config;
    StaticResult_t result{};
    auto base = session.base, rover = session.rover;
    const STATIC_SOLVE_STATUS state =
        solver.StaticSolveRun(config, {{int(base.size()), base.data()}},
                              {{int(rover.size()), rover.data()}}, session.navigation(), result);
    const SolResult_t fixed = result.fixedSolution.solution;
    solver.FreeStaticResult(result);
    const NorthEastUp error = session.mark.ErrorOf(fixed.roverPosition);
    return {.isFixed = (state == STATIC_L1_FIXED_SUCCEEDED || state == STATIC_LC_FIXED_SUCCEEDED) &&
                       fixed.ratio > config.ratioThreshold,
            .isSuspected = solver.GetStandstill().hasMoved != 0,
            .error = std::hypot(error.Horizontal(), error.up),
            .session = session.number,
            .minutes = session.minutes,
            .moment = session.moment / 60};
}

void Report(const Case& trial, const std::vector<Outcome>& outcomes)
{
    constexpr double Off = 0.05;
    int counts[2][3] = {}; // by suspicion: right, off, float
    for (const Outcome& outcome : outcomes)
        ++counts[outcome.isSuspected][!outcome.isFixed ? 2 : outcome.error > Off];
    const auto& [trusted, suspected] = counts;
    std::printf("| %-18s | %5g | %5d | %5d | %5d | %5d | %5d | %5d |\n", trial.name,
                100 * trial.size, trusted[0], trusted[1], trusted[2], suspected[0], suspected[1],
                suspected[2]);
    for (const Outcome& o : outcomes) {
        const bool isMistake = trial.size == 0 ? o.isSuspected : !o.isSuspected && o.error > Off;
        if (o.isFixed && isMistake)
            std::printf("session %d: %g min, moment %.1f, %.3f m off\n", o.session, o.minutes,
                        o.moment, o.error);
    }
    std::fflush(stdout);
}

} // namespace

int main(int argc, char** argv)
{
    const int sessions = argc > 1 ? std::atoi(argv[1]) : 20;
    const char* name = argc > 2 ? argv[2] : "";
    const int threads = argc > 3 ? std::atoi(argv[3]) : 2;
    const int first = argc > 4 ? std::atoi(argv[4]) : 0;
    std::optional<FieldPair> hour;
    if (argc > 7)
        hour.emplace(argv[5], argv[6], argv[7]);
    std::puts("| case | cm | right | off | float | suspected: right | off | float |\n"
              "| --- | --- | --- | --- | --- | --- | --- | --- |");
    const bool isLowCost = std::strcmp(name, "low-cost") == 0;
    for (Case trial : Cases) {
        trial.isLowCost = isLowCost;
        if ((isLowCost || std::strstr(trial.name, name)) &&
            !(hour && (trial.isDisturbed || trial.hidden > 0)))
            Report(trial, SolveSessions(first, sessions, threads, [&](int session) {
                       return Solve(MovedSession(trial, session, hour ? &*hour : nullptr));
                   }));
    }
}
