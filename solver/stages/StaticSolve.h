#pragma once

#include "StaticSolveInterface.h"
#include "foundation/ParameterRecords.h"
#include "stages/FrequencyCombination.h"
#include "stages/MultiPeriodEq.h"

#include <atomic>

namespace mostrane {

/// How far the phase centres of a station lie above its mark: antenna height plus vertical offset.
struct PhaseCentres {
    double first = 0, second = 0;

    double Of(const Combination& combination) const
    {
        return second + (first - second) * combination.firstShare;
    }
};

/// What the stages of one run share. Every run starts from a fresh one.
struct SolveData {
    SolveConfig config;        // as this run uses it: loading and mode selection adapt it
    XYZPosition roverPosition; // of the mark; every solution moves it
    XYZPosition basePosition;
    PhaseCentres roverAntenna, baseAntenna;
    AtmosphereParameters atmosphere;

    bool roverDualFrequency = false;
    bool baseDualFrequency = false;
    bool glonassFlag = false; // GLONASS takes part, so its bias rates are parameters
    bool zenithDelayEstimation = false;
    bool twoStationFlag = false; // a zenith delay for each station instead of their difference
    int inputSpan = 0;           // seconds: base span plus rover span
    int differenceSpan = 0;      // seconds: twice the span of `epochs`

    SDObsDataList epochs;
    StaticPeriodList periods;
    SdZwdParaList zwdSpans;
    AmbiguityParaList ambiguities; // sorted; each lies inside one period
    ResultManage results;

    // Left by the last float solution.
    MultiPeriodEq equations;
    int maxPeriodAmbiguities = 0;
    int firstPassObservations = 0;

    /// What the antennas take off the single difference of the marks, in metres: subtract it from
    /// the model's value.
    double AntennaCorrection(const Combination& combination, const SatModel& model) const
    {
        return roverAntenna.Of(combination) * model.sinRoverElevation -
               baseAntenna.Of(combination) * model.sinBaseElevation;
    }
};

/// One baseline solution. It runs on the caller's thread; other threads may touch only `stopFlag`,
/// `state` and `mode`.
class StaticSolve : public SolveData {
public:
    std::atomic<std::int32_t> stopFlag = 0; // once set, it stays set
    std::atomic<std::int32_t> state = STATIC_NOT_SOLVED;
    std::atomic<std::int32_t> mode = ModeNone;

    bool IsStopped() const { return stopFlag.load(std::memory_order_relaxed) != 0; }

    // The last stage: float solution, integers, fixed solution. Both write `state` after every step
    // and return the last code written, or 0 after a stop.
    int SolveModeCascade(); // every mode but Lc
    int SolveLcCascade();   // the wide lane first, then Lc

    /// Stores a float solution in `results` and `equations`, and moves the rover there.
    bool SolveFloat(int solutionMode);
    /// Fills mode, ratio and ambiguities of `fixed` from `equations`; the ratio may be a bad one.
    bool ResolveAmbiguities(int solutionMode, SolveResultFixed& fixed) const;
    /// Completes `fixed`, stores it in `results` and moves the rover there.
    bool SolveFixed(int solutionMode, SolveResultFixed fixed, bool withGradients);
};

} // namespace mostrane
