#pragma once

#include "StaticAPI.h"
#include "foundation/EpochMemory.h"
#include "foundation/ParameterRecords.h"
#include "stages/EpochSource.h"
#include "stages/FrequencyCombination.h"
#include "stages/MultiPeriodEq.h"

#include <atomic>
#include <memory>
#include <span>

namespace mostrane {

/// How far the phase centres of a station lie above its mark: antenna height plus vertical offset.
struct PhaseCentres {
    double first = 0, second = 0;

    double Of(const Combination& combination) const
    {
        return second + (first - second) * combination.firstShare;
    }
};

/// What the caller has configured. Satellites are satellite indices.
struct SolveSetup {
    SolveConfig config;
    XYZPosition roverPosition; // of the mark
    XYZPosition basePosition;
    PhaseCentres roverAntenna, baseAntenna;
    IList excludedSatellites;
    SatTrackList satelliteWindows;
    std::array<int, SystemSlotCount> globalReferences{}; // imposed throughout when above 0
    PeriodRefsatList periodReferences;
};

/// What the stages of one run share. Every run starts from a fresh one with its own copy of the
/// setup: loading and mode selection adapt `config`, and every solution moves the rover.
struct SolveData : SolveSetup {
    AtmosphereParameters atmosphere;

    bool roverDualFrequency = false;
    bool baseDualFrequency = false;
    bool glonassFlag = false; // GLONASS takes part, so its bias rates are parameters
    bool zenithDelayEstimation = false;
    bool twoStationFlag = false;   // a zenith delay for each station instead of their difference
    bool isShort = false;          // wrong integers may still fit
    bool pairsFrequencies = false; // mode L1 takes its integers from a solution of both frequencies
    int inputSpan = 0;             // seconds: base span plus rover span
    int differenceSpan = 0;        // seconds: twice the span of `epochs`

    std::unique_ptr<EpochMemory> epochMemory; // of `epochs`, which must be emptied first
    SDObsDataList epochs;
    StaticPeriodList periods;
    SdZwdParaList zwdSpans;
    AmbiguityParaList ambiguities; // sorted; each lies inside one period
    ResultManage results;
    Standstill_t standstill{};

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

    SolveSetup configured; // no run changes it

    bool IsStopped() const { return stopFlag.load(std::memory_order_relaxed) != 0; }

    void SetStations(const StationInfo_t& rover, const StationInfo_t& base);
    /// Also sets the surface weather of the process.
    void ApplyConfig(const SolveConfig& settings);

    /// From the loaded epochs to the fixed baseline. Returns the last state code, or 0 after a
    /// stop.
    int SolvePipeline();

    // Its stages, in their order. Those with a result return their state code.
    void SelectMode();
    void BuildZenithDelaySpans();
    /// Cuts the epochs into periods and chooses their usable satellites.
    int SplitPeriods();
    /// Chooses the references of every period and drops what can't be differenced against them.
    int Preprocess();
    /// Moves the rover to within centimetres or decimetres, without needing ambiguities.
    int SolveTripleDifference();
    /// Repairs jumps of whole cycles, drops what can't be repaired, and gives every arc that is
    /// left its entry in `ambiguities`.
    void DetectCycleSlips();
    void BuildGlonassAmbiguities();
    void ClassifyAmbiguities();

    // The last stage: float solution, integers, fixed solution. Both write `state` after every step
    // and return the last code written, or 0 after a stop.
    int SolveModeCascade(); // every mode but Lc
    int SolveLcCascade();   // the wide lane first, then Lc

    /// Stores a float solution in `results` and `equations`, and moves the rover there.
    bool SolveFloat(int solutionMode);
    /// The frequencies that a satellite must have, as a mode.
    int ScreenedMode() const { return pairsFrequencies ? ModeL1L2 : mode.load(); }
    /// Fills mode, ratio and ambiguities of `fixed` from `equations`; the ratio may be a bad one.
    bool ResolveAmbiguities(int solutionMode, SolveResultFixed& fixed) const;
    /// Integers for mode L1 from a float solution of both frequencies, which wrong ones fit far
    /// less.
    bool ResolvePairs(SolveResultFixed& fixed);
    /// Judges the newest solution, which must not always count as fixed.
    void RefuseDoubtfulFix();
    STATIC_FIX_DOUBT DoubtAbout(const SolveResultFixed& fixed) const;
    /// Completes `fixed`, stores it in `results` and moves the rover there.
    bool SolveFixed(int solutionMode, SolveResultFixed fixed, bool withGradients);

    /// Fills `standstill` from the phases around the solution's place.
    void CheckStandstill();
};

/// 1 when both stations lie near the Earth's surface, otherwise -1 for the base or -2 for the
/// rover.
int CheckStations(const StationInfo_t* base, const StationInfo_t* rover);

/// One whole run, which forgets the one before. Returns its state code and never throws.
int RunStaticSolution(const EpochSource& base, const EpochSource& rover,
                      std::span<const StaticNav_t> navigation, StaticSolve* solver);

} // namespace mostrane
