#include "SessionVariety.h"
#include "StaticAPI.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>

// How often short baselines are fixed, and how often wrongly: simulated sessions with known truth,
// at random places and hours, with the worker's settings.
//
//     Benchmark.fixes [sessions a case] [group of cases, such as "wall"] [threads] [first session]

namespace {

using namespace GnssSimulator;

struct Case {
    const char* group;
    double kilometres;
    unsigned systems;
    double minutes;
    double reflections = 0;  // metres
    double glonassShift = 0; // metres per channel
    double interval = 30;
    double rise = 10;
    double wetDelay = 0.1;    // at the base's zenith
    bool isDisturbed = false; // by a wave in the ionosphere
    double hidden = 0;        // under trees: the share of the time that each satellite is
    double slopes = 0;        // in a valley: how high they stand on both sides, in degrees
};

constexpr unsigned Three = Gps | Bds | Galileo;

constexpr Case Cases[] = {
    {"wall", 15, Three, 5, Wall},
    {"wall", 15, Three, 10, Wall},
    {"wall", 15, Three, 15, Wall},
    {"wall", 15, Three, 20, Wall},
    {"wall", 15, Three, 30, Wall},
    {"wall", 15, Three, 60, Wall},
    {"wall", 15, Gps | Bds, 5, Wall},
    {"wall", 15, Gps | Bds, 10, Wall},
    {"wall", 15, Gps | Bds, 15, Wall},
    {"wall", 15, Gps | Bds, 20, Wall},
    {"wall", 5, Gps, 5, Wall},
    {"wall", 5, Gps, 10, Wall},
    {"wall", 5, Gps, 15, Wall},
    {"wall", 5, Gps, 20, Wall},
    {"wall", 5, Gps, 30, Wall},
    {"wall", 5, Gps | Bds, 5, Wall},
    {"wall", 5, Gps | Bds, 10, Wall},
    {"wall", 5, Three, 5, Wall},
    {"wall", 15, Three, 5, Wall / 2},
    {"wall", 15, Gps | Bds, 5, Wall / 2},

    {"short", 9, Gps, 3, 0, 0, 10},
    {"short", 9, Gps, 5, 0, 0, 10},
    {"short", 9, Gps, 8, 0, 0, 10},

    {"makers", 5, Gps | Glonass, 10},
    {"makers", 5, Gps | Glonass, 10, 0, 0.02},
    {"makers", 5, Gps | Glonass, 10, 0, 0.05},
    {"makers", 5, Gps | Glonass, 10, Wall, 0.02},
    {"makers", 5, Gps | Glonass, 30},
    {"makers", 5, Gps | Glonass, 30, 0, 0.02},
    {"makers", 5, Gps | Glonass, 30, 0, 0.05},
    {"makers", 5, Gps | Glonass, 30, Wall, 0.05},
    {"makers", 15, Gps | Glonass, 30, 0, 0.02},
    {"makers", 15, Gps | Glonass, 30, 0, 0.05},
    {"makers", 5, Three | Glonass, 30, 0, 0.05},
    {"makers", 5, Glonass, 30},
    {"makers", 5, Glonass, 30, 0, 0.02},
    {"makers", 5, Glonass, 120, 0, 0.05},

    {"gps", 15, Gps, 30},
    {"gps", 15, Gps, 60},
    {"gps", 15, Gps, 60, Wall},
    {"gps", 25, Gps, 30},
    {"gps", 25, Gps, 60},

    {"slope", 5, Gps, 15, 0, 0, 30, 120},
    {"slope", 5, Gps, 15, 0, 0, 30, 300, 0.3},
    {"slope", 5, Gps, 30, 0, 0, 30, 300, 0.3},
    {"slope", 5, Gps, 60, 0, 0, 30, 800, 0.3},
    {"slope", 5, Gps | Bds, 15, 0, 0, 30, 120},
    {"slope", 5, Gps | Bds, 15, 0, 0, 30, 300, 0.3},
    {"slope", 9, Three, 15, 0, 0, 30, 90},
    {"slope", 9, Three, 30, 0, 0, 30, 800, 0.3},
    {"slope", 9, Three, 120, 0, 0, 30, 800, 0.3},
    {"slope", 25, Three, 60, 0, 0, 30, 100, 0.3},

    {"waves", 5, Gps, 5, 0, 0, 30, 10, 0.1, true},
    {"waves", 5, Gps, 15, 0, 0, 30, 10, 0.1, true},
    {"waves", 9, Gps, 5, 0, 0, 30, 10, 0.1, true},
    {"waves", 9, Gps, 10, 0, 0, 30, 10, 0.1, true},
    {"waves", 9, Gps, 15, 0, 0, 30, 10, 0.1, true},
    {"waves", 5, Gps | Bds, 5, 0, 0, 30, 10, 0.1, true},
    {"waves", 5, Gps | Bds, 15, 0, 0, 30, 10, 0.1, true},
    {"waves", 9, Gps | Bds, 5, 0, 0, 30, 10, 0.1, true},
    {"waves", 9, Gps | Bds, 10, 0, 0, 30, 10, 0.1, true},
    {"waves", 9, Gps | Bds, 15, 0, 0, 30, 10, 0.1, true},
    {"waves", 9, Three, 5, 0, 0, 30, 10, 0.1, true},
    {"waves", 9, Three, 10, 0, 0, 30, 10, 0.1, true},
    {"waves", 9, Three, 15, 0, 0, 30, 10, 0.1, true},

    {.group = "trees", .kilometres = 1, .systems = Gps | Bds, .minutes = 20, .hidden = 0.2},
    {.group = "trees", .kilometres = 5, .systems = Gps | Bds, .minutes = 20, .hidden = 0.4},
    {.group = "trees", .kilometres = 5, .systems = Gps | Bds, .minutes = 60, .hidden = 0.4},
    {.group = "trees", .kilometres = 5, .systems = Three, .minutes = 30, .hidden = 0.4},
    {.group = "trees", .kilometres = 5, .systems = Three, .minutes = 60, .hidden = 0.6},
    {.group = "trees", .kilometres = 15, .systems = Three, .minutes = 60, .hidden = 0.4},

    {.group = "valley", .kilometres = 5, .systems = Gps, .minutes = 30, .slopes = 40},
    {.group = "valley", .kilometres = 5, .systems = Gps | Bds, .minutes = 10, .slopes = 40},
    {.group = "valley", .kilometres = 5, .systems = Gps | Bds, .minutes = 30, .slopes = 50},
    {.group = "valley", .kilometres = 5, .systems = Three, .minutes = 30, .slopes = 50},
    {.group = "valley", .kilometres = 15, .systems = Three, .minutes = 60, .slopes = 50},

    {"sigma", 0.1, Three, 60, Wall, 0, 1},
    {"sigma", 0.1, Three, 60, Wall, 0, 10},
    {"sigma", 0.1, Three, 60, Wall, 0, 30},
    {"sigma", 5, Gps | Bds, 60, Wall, 0, 1},
    {"sigma", 5, Gps | Bds, 60, Wall, 0, 10},
    {"sigma", 5, Gps | Bds, 60, Wall, 0, 30},
    {"sigma", 15, Three, 60, Wall, 0, 1},
    {"sigma", 15, Three, 60, Wall, 0, 10},
    {"sigma", 15, Three, 60, Wall, 0, 30},
    {"sigma", 5, Gps | Bds, 30, Wall, 0, 10},

    {"clean", 1, Gps, 10},
    {"clean", 5, Gps, 10},
    {"clean", 5, Gps, 20},
    {"clean", 5, Gps, 60},
    {"clean", 1, Gps | Bds, 5},
    {"clean", 5, Gps | Bds, 5},
    {"clean", 15, Gps | Bds, 5},
    {"clean", 15, Gps | Bds, 10},
    {"clean", 30, Gps | Bds, 20},
    {"clean", 5, Three, 5},
    {"clean", 15, Three, 5},
    {"clean", 30, Three, 10},
    {"clean", 50, Three, 60},
    {"clean", 5, Three, 120},
};

struct Outcome {
    bool fixed = false;
    NorthEastUp error;
    int covered = 0; // components of the error within 1.96 sigma
};

Outcome Solve(const Case& trial, int session)
{
    const double halfMinutes = std::floor(Varied(0, 2880, session, 1));
    const Site mark = Site::At(Varied(22, 48, session, 2), Varied(80, 130, session, 3), 40);
    const Sky sky({.start = TimeOf(OriginWeek, 2 * Day + halfMinutes * 30),
                   .duration = trial.minutes * 60,
                   .systems = trial.systems,
                   .wetDelay = trial.wetDelay,
                   .wave = trial.isDisturbed ? WaveAbove(mark, session) : IonosphereWave{}});
    const Receiver base{
        .mark = mark, .seed = 2 * unsigned(session) + 1, .interval = trial.interval};
    const double bearing = Varied(0, FullTurn, session, 4), length = 1000 * trial.kilometres;
    const double valley = Varied(-90, 90, session, 9); // its direction
    const auto slopes = [&](double azimuth) {
        return trial.slopes * std::abs(std::sin((azimuth - valley) * Degree));
    };
    Receiver rover{.mark = base.mark.Neighbour(
                       {length * std::cos(bearing), length * std::sin(bearing), trial.rise}),
                   .seed = base.seed + 1,
                   .interval = trial.interval,
                   .skylineDegrees = slopes,
                   .reflections = trial.reflections,
                   .glonassShift = trial.glonassShift};
    if (trial.hidden > 0)
        StandUnderTrees(rover, trial.hidden, sky.scenario().duration, session);
    Observations baseData = sky.Observe(base), roverData = sky.Observe(rover);
    Navigation navigation = sky.Broadcast();

    StaticAPI solver;
    StaticConfig_t config;
    solver.InitSolveConfig(config);
    config.base = base.Station();
    config.rover = rover.Station({2, -1, 3});
    config.interval = trial.interval;
    StaticResult_t result{};
    const STATIC_SOLVE_STATUS state =
        solver.StaticSolveRun(config, baseData.View(), roverData.View(), navigation.View(), result);
    const SolResult_t& fixed = result.fixedSolution.solution;
    const bool isFixed =
        (state == STATIC_L1_FIXED_SUCCEEDED || state == STATIC_LC_FIXED_SUCCEEDED) &&
        fixed.ratio > config.ratioThreshold;
    Outcome outcome{isFixed, rover.mark.ErrorOf(fixed.roverPosition)};
    const double errors[] = {outcome.error.north, outcome.error.east, outcome.error.up};
    for (int axis = 0; axis < 3; ++axis)
        outcome.covered += std::abs(errors[axis]) < 1.96 * std::sqrt(fixed.neuCovariance[4 * axis]);
    solver.FreeStaticResult(result);
    return outcome;
}

std::string SystemLetters(unsigned systems)
{
    std::string letters;
    for (int i = 0; i < 5; ++i) {
        if (systems >> i & 1)
            letters += "GRCEJ"[i];
    }
    return letters;
}

void Report(const Case& trial, const std::vector<Outcome>& outcomes)
{
    constexpr double Wrong = 0.1; // metres
    int right = 0, wrong = 0, covered = 0;
    double horizontal = 0, vertical = 0;
    for (const auto& [fixed, error, coveredComponents] : outcomes) {
        if (!fixed)
            continue;
        if (std::hypot(error.Horizontal(), error.up) > Wrong) {
            ++wrong;
            continue;
        }
        ++right;
        covered += coveredComponents;
        horizontal += std::pow(error.Horizontal(), 2);
        vertical += std::pow(error.up, 2);
    }
    const auto rmsMm = [&](double squares) {
        return 1000 * std::sqrt(squares / std::max(right, 1));
    };
    std::printf(
        "| %-6s | %2g km, %-4s %3g min, %2g s | %3.1f mm | %g cm | %5d | %5d | %5d | %4.1f | %4.1f | %3.0f %% |\n",
        trial.group, trial.kilometres, SystemLetters(trial.systems).c_str(), trial.minutes,
        trial.interval, 1000 * trial.reflections, 100 * trial.glonassShift, right, wrong,
        int(outcomes.size()) - right - wrong, rmsMm(horizontal), rmsMm(vertical),
        100.0 * covered / std::max(3 * right, 1));
    std::fflush(stdout);
}

} // namespace

int main(int argc, char** argv)
{
    const int sessions = argc > 1 ? std::atoi(argv[1]) : 100;
    const char* group = argc > 2 ? argv[2] : "";
    const int threads = argc > 3 ? std::atoi(argv[3]) : 3;
    const int first = argc > 4 ? std::atoi(argv[4]) : 0;
    std::puts("| group  | session | reflections | GLONASS shift | right | wrong | float "
              "| right ones: horizontal mm | up mm | within 1.96 sigma |\n"
              "| --- | --- | --- | --- | --- | --- | --- | --- | --- | --- |");
    for (const Case& trial : Cases) {
        if (std::strstr(trial.group, group))
            Report(trial, SolveSessions(first, sessions, threads,
                                        [&](int session) { return Solve(trial, session); }));
    }
}
