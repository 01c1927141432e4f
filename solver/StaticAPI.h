#pragma once

// Mostrane, the static GNSS baseline solver: the class interface. Beyond the functions of
// StaticSolveInterface.h, whose units and layout rules hold here too, it takes exclusions, imposed
// reference satellites and precise orbits, reports progress and can be stopped.

#include "StaticSolveInterface.h"

namespace mostrane {
class StaticSolve;
}

struct SatelliteId_t {
    std::uint8_t system; // 1 GPS, 2 GLONASS, 4 BDS, 8 Galileo, 16 QZSS; 0 = none
    std::int32_t prn;
};

/// A satellite that is left out from start to end, both included.
struct ExclusionWindow_t {
    TimeStamp start, end;
    SatelliteId_t satellite;
};

/// Rules for the reference satellites of the periods that lie inside the window.
struct ReferenceWindow_t {
    TimeStamp start, end;
    std::int32_t barredCount;
    SatelliteId_t* barred;       // never chosen as reference
    SatelliteId_t references[5]; // imposed: GPS, GLONASS, BDS, Galileo, QZSS
    std::uint8_t unused[8];
    std::int32_t bds3Reference; // BDS-3 number (PRN - 18); counts when above 0
};

/// Start from StaticAPI::InitSolveConfig. Fields named as in SolConfig_t mean the same.
struct StaticConfig_t {
    static constexpr int MaxExcluded = 185;

    double klobucharAlpha[4]; // both sets are installed for the process unless both begin with 0
    double klobucharBeta[4];
    StationInfo_t base;
    StationInfo_t rover;
    std::int32_t useSystem[5];
    std::int32_t reservedSwitch;
    double elevationMask; // degrees
    double interval;
    std::int32_t minPeriodEpochs;
    std::int32_t modeRequest;
    std::int32_t reservedInt;
    std::int32_t usePreciseEphemeris; // 1 = orbits and clocks from the precise samples
    double outlierFactor;
    double slipCeiling;
    double ratioThreshold;
    double reservedThresholds[3];
    double phaseNoise;
    double periodLength;
    double singleFreqMaxBaseline;
    double singleFreqArMaxBaseline;
    std::int32_t tropoModel;
    std::int32_t twoStationZenithDelay;
    double pressure;
    double temperature;
    double humidity;
    std::int32_t bdsB3Second; // second BDS frequency: 0 B2I, otherwise B3I
    std::int32_t bdsOnly;
    std::int32_t windowCount;
    ExclusionWindow_t* windows;
    std::int32_t excludedCount;
    SatelliteId_t excluded[MaxExcluded];
    std::int32_t filler; // keeps the following offsets
    std::int32_t periodRefCount;
    ReferenceWindow_t* periodRefs;
    SatelliteId_t globalRefs[6]; // imposed throughout: GPS, GLONASS, BDS, Galileo, QZSS, unused
    std::int32_t globalBds3Ref;  // BDS PRN 19 to 63, or 0
};

struct StaticObs_t : Static_Obs_t {};

/// The observations of one receiver, handed over one epoch at a time. As an array each would take
/// 21 KB throughout the run.
struct EpochFeed_t {
    std::int32_t epochCount;
    const TimeStamp* times; // in order
    /// Fills a record that is empty but for its time. Called on the solving thread.
    void (*read)(const void* context, std::int32_t index, EpochObs_t& epoch);
    const void* context;
};

/// X = Y = Z = 0, or any value of 0.999999999999, marks a sample as missing.
struct PreciseSample_t {
    SatelliteId_t satellite;
    TimeStamp time;
    double position[3];
    double clock; // seconds
    std::uint8_t unused[64];
};

/// The precise samples of one instant. Mind the order: counts and arrays differ in it.
struct PreciseBlock_t {
    std::uint8_t unused[16];
    std::int32_t gpsCount, glonassCount, galileoCount, bdsCount;
    PreciseSample_t gps[35];
    PreciseSample_t glonass[32];
    PreciseSample_t bds[64];
    PreciseSample_t galileo[37];
};

struct StaticNav_t {
    std::int32_t count[5]; // broadcast records of GPS, GLONASS, BDS, Galileo, QZSS
    std::int32_t unused1;
    std::int32_t preciseBlockCount;
    BroadcastRecords_t records;
    std::uint8_t unused2[8];
    PreciseBlock_t* preciseBlocks;
};

/// The quality score is 0 here; only the fixed block has a ratio and DOP values.
struct SolutionBlock_t {
    SolResult_t solution;
    double usageRatio;
};

struct ResidualSample_t {
    TimeStamp time;
    double value; // first frequency, in 0.1 mm
};

struct ResidualSeries_t {
    SatelliteId_t satellite;
    std::int32_t sampleCount;
    ResidualSample_t* samples;
};

struct ResidualSet_t {
    static constexpr int MaxSatellites = 185;

    std::int32_t mode; // of the fixed solution
    std::int32_t satelliteCount;
    ResidualSeries_t satellites[MaxSatellites];
};

struct PeriodRecord_t {
    TimeStamp start, end;
    SatelliteId_t references[5]; // GPS, GLONASS, BDS, Galileo, QZSS; zero where there is none
    std::uint8_t unused[8];
    std::int32_t bds3ReferencePrn; // of the BDS satellites above PRN 18
};

/// Zero it before a run and hand it to StaticAPI::FreeStaticResult afterwards.
struct StaticResult_t {
    SolutionBlock_t tripleDifference;
    SolutionBlock_t floatSolution;
    SolutionBlock_t fixedSolution; // written only when its ratio exceeds 0.9999
    ResidualSet_t floatResiduals;
    ResidualSet_t fixedResiduals; // written with the fixed block
    std::int32_t periodCount;
    PeriodRecord_t* periods;
};

/// Why a fixed solution doesn't count though its integers may have passed the ratio test.
enum STATIC_FIX_DOUBT : std::int32_t {
    STATIC_FIX_TRUSTED = 0,
    STATIC_FIX_LOOSE = 1,              // the satellites leave the position open by over 5 cm
    STATIC_FIX_OFF_FROM_WIDE_LANE = 2, // a short session, and the wide lane lies elsewhere
    /// On one frequency: residuals above 15 mm and a ratio below 3, or in a short session a ratio
    /// that fails once it is multiplied by the squared share of the phases that agree.
    STATIC_FIX_IN_ROUGH_IONOSPHERE = 3,
};

struct FixVerdict_t {
    double ratio;
    STATIC_FIX_DOUBT doubt;
};

/// Whether both receivers stayed where they were set up, as their phases tell.
struct Standstill_t {
    std::int32_t isKnown;  // 0 for a session of a few minutes, or with few satellites
    std::int32_t hasMoved; // by 5 cm or more, and not only to be packed up
    /// The farthest, to the centimetre. 0 when the phases leave it open, as they often do with one
    /// frequency.
    double distance;
    /// Before and after it first moved. If it never came to rest again, the latter is the last
    /// epoch.
    TimeStamp lastAtRest, nextAtRest;
};

/// Owns one solver. Only GetSolveState and StopStaticSolve may be called while another thread runs
/// it. Ephemerides, Klobuchar coefficients and surface weather are shared by the whole process.
class MOSTRANE_EXPORT StaticAPI {
public:
    StaticAPI();
    ~StaticAPI();
    StaticAPI(const StaticAPI&) = delete;
    StaticAPI& operator=(const StaticAPI&) = delete;

    void InitSolveConfig(StaticConfig_t& config);

    /// Solves on the calling thread; mask, interval and system switches are normalised in `config`.
    /// STATIC_NOT_SOLVED leaves `result` untouched.
    STATIC_SOLVE_STATUS StaticSolveRun(StaticConfig_t& config, const StaticObs_t& base,
                                       const StaticObs_t& rover, const StaticNav_t& nav,
                                       StaticResult_t& result);

    /// The same from feeds.
    STATIC_SOLVE_STATUS StaticSolveRun(StaticConfig_t& config, const EpochFeed_t& base,
                                       const EpochFeed_t& rover, const StaticNav_t& nav,
                                       StaticResult_t& result);

    /// Where the antenna of a receiver at rest stood, from its ranges and the broadcast orbits:
    /// good to a few metres. A hundred epochs over the session serve as well as all; of `config`
    /// only systems and Klobuchar coefficients count. False when the ranges don't tell: `position`
    /// then stays as it is.
    static bool ComputePointPosition(const StaticConfig_t& config, const StaticObs_t& observations,
                                     const StaticNav_t& nav, double (&position)[3]);

    /// Finds satellites whose phases jumped by whole cycles between two epochs of a receiver, which
    /// may move; also when they jumped by the same length on all bands. `found` is called with the
    /// index of the epoch after the jump. Of `config` the same counts. False when out of memory.
    static bool FindPhaseJumps(const StaticConfig_t& config, const EpochFeed_t& observations,
                               const StaticNav_t& nav,
                               void (*found)(void* context, std::int32_t epoch,
                                             const SatelliteId_t& satellite),
                               void* context);

    /// Of the last run's fixed solution. A result reports a ratio of 1 for one that doesn't count;
    /// the true one is here.
    FixVerdict_t GetFixVerdict() const;

    /// Of the last run, whatever came out of it.
    Standstill_t GetStandstill() const;

    /// The progress as `step` of `total`, and the last stage reached.
    STATIC_SOLVE_STATUS GetSolveState(int& total, int& step);

    /// Ends the running solution, and every later one of this object.
    void StopStaticSolve();

    void FreeStaticResult(StaticResult_t& result);

    /// Writes five lines about the build into `text` (256 bytes).
    char* GetStaticLibVersion(char* text);

    /// Does nothing: the library keeps no log.
    void OpenLog(const char* path, int level);

private:
    mostrane::StaticSolve* m_solver;
};

static_assert(sizeof(ExclusionWindow_t) == 40);
static_assert(sizeof(ReferenceWindow_t) == 104);
static_assert(offsetof(ReferenceWindow_t, bds3Reference) == 96);
static_assert(sizeof(StaticConfig_t) == 1976);
static_assert(offsetof(StaticConfig_t, elevationMask) == 248);
static_assert(offsetof(StaticConfig_t, tropoModel) == 360);
static_assert(offsetof(StaticConfig_t, excluded) == 420);
static_assert(offsetof(StaticConfig_t, periodRefCount) == 1904);
static_assert(offsetof(StaticConfig_t, globalBds3Ref) == 1968);
static_assert(sizeof(StaticObs_t) == 16);
static_assert(sizeof(PreciseSample_t) == 120);
static_assert(sizeof(PreciseBlock_t) == 20192);
static_assert(offsetof(PreciseBlock_t, bds) == 8072);
static_assert(sizeof(StaticNav_t) == 88);
static_assert(offsetof(StaticNav_t, records) == 32);
static_assert(sizeof(SolutionBlock_t) == 408);
static_assert(sizeof(ResidualSample_t) == 24);
static_assert(sizeof(ResidualSeries_t) == 24);
static_assert(sizeof(PeriodRecord_t) == 88);
static_assert(offsetof(PeriodRecord_t, bds3ReferencePrn) == 80);
static_assert(sizeof(StaticResult_t) == 10136);
static_assert(offsetof(StaticResult_t, floatResiduals) == 1224);
static_assert(offsetof(StaticResult_t, fixedResiduals) == 5672);
static_assert(offsetof(StaticResult_t, periodCount) == 10120);
static_assert(sizeof(StaticAPI) == 8);
