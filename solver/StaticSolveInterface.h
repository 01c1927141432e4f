#pragma once

// Mostrane, the static GNSS baseline solver: functions around an opaque handle.
//
// Outside programs bind to these names (C++ linkage, global namespace) and to the byte layout of
// every record, which the assertions at the end hold. Lengths are metres, times seconds, carrier
// phases cycles; angles are radians unless a comment says degrees. Fields called "unused" are
// never read.

#include <cstddef>
#include <cstdint>

#define MOSTRANE_EXPORT __attribute__((visibility("default")))

/// Seconds since 1970-01-01 00:00:00, counted without leap seconds. GPS time unless stated.
struct TimeStamp {
    std::int64_t seconds;
    double fraction; // normally in [0, 1)
};

/// The last stage that a solution reached. A "fixed succeeded" code does not say that the ratio
/// test passed: read SolResult_t::ratio. A request for Lc that ends with STATIC_LW_FIXED_SUCCEEDED
/// never reached Lc and gives no result.
enum STATIC_SOLVE_STATUS : std::int32_t {
    STATIC_NOT_SOLVED = 0, // no solver, invalid input, stopped, or out of memory
    STATIC_NO_ROVER_DATA = 1,
    STATIC_NO_BASE_DATA = 2,
    STATIC_NO_EPHEMERIS = 3,
    STATIC_NO_COMMON_EPOCHS = 10,
    STATIC_NO_PERIODS = 11,
    STATIC_PERIODS_SPLIT = 12,
    STATIC_NO_REFERENCE_SATELLITE = 13,
    STATIC_PREPROCESSED = 14,
    STATIC_TRIPLE_DIFFERENCE_FAILED = 20,
    STATIC_TRIPLE_DIFFERENCE_SUCCEEDED = 21,
    STATIC_LW_FLOAT_FAILED = 30,
    STATIC_LW_FLOAT_SUCCEEDED = 31,
    STATIC_LC_FLOAT_FAILED = 32,
    STATIC_LC_FLOAT_SUCCEEDED = 33,
    STATIC_LN_FLOAT_FAILED = 34,
    STATIC_LN_FLOAT_SUCCEEDED = 35,
    STATIC_L1_FLOAT_FAILED = 40,
    STATIC_L1_FLOAT_SUCCEEDED = 41,
    STATIC_L2_FLOAT_FAILED = 42,
    STATIC_L2_FLOAT_SUCCEEDED = 43,
    STATIC_L1L2_FLOAT_FAILED = 44,
    STATIC_L1L2_FLOAT_SUCCEEDED = 45,
    STATIC_LW_AMBIGUITY_ERROR = 50,
    STATIC_LW_AMBIGUITY_FAILED = 51,
    STATIC_LW_AMBIGUITY_SUCCEEDED = 52,
    STATIC_LC_AMBIGUITY_ERROR = 53,
    STATIC_LC_AMBIGUITY_FAILED = 54,
    STATIC_LC_AMBIGUITY_SUCCEEDED = 55,
    STATIC_LN_AMBIGUITY_ERROR = 56,
    STATIC_LN_AMBIGUITY_FAILED = 57,
    STATIC_LN_AMBIGUITY_SUCCEEDED = 58,
    STATIC_L1_AMBIGUITY_ERROR = 60,
    STATIC_L1_AMBIGUITY_FAILED = 61,
    STATIC_L1_AMBIGUITY_SUCCEEDED = 62,
    STATIC_L2_AMBIGUITY_ERROR = 63,
    STATIC_L2_AMBIGUITY_FAILED = 64,
    STATIC_L2_AMBIGUITY_SUCCEEDED = 65,
    STATIC_L1L2_AMBIGUITY_ERROR = 66,
    STATIC_L1L2_AMBIGUITY_FAILED = 67,
    STATIC_L1L2_AMBIGUITY_SUCCEEDED = 68,
    STATIC_LW_FIXED_FAILED = 70,
    STATIC_LW_FIXED_SUCCEEDED = 71,
    STATIC_LC_FIXED_FAILED = 72,
    STATIC_LC_FIXED_SUCCEEDED = 73,
    STATIC_LN_FIXED_FAILED = 74,
    STATIC_LN_FIXED_SUCCEEDED = 75,
    STATIC_L1_FIXED_FAILED = 80,
    STATIC_L1_FIXED_SUCCEEDED = 81,
    STATIC_L2_FIXED_FAILED = 82,
    STATIC_L2_FIXED_SUCCEEDED = 83,
    STATIC_L1L2_FIXED_FAILED = 84,
    STATIC_L1L2_FIXED_SUCCEEDED = 85,
};

/// A station. Its phase centre lies antennaHeight plus the vertical offset above the mark.
struct StationInfo_t {
    double position[3]; // Earth-fixed X, Y, Z of the mark; 6.0e6 to 6.5e6 from the geocentre
    double pcoFreq1[3]; // phase-centre offset of the first frequency; only [2], up, is used
    double pcoFreq2[3];
    double antennaHeight;
};

/// The settings of a handle; the values in brackets are good ones to start from.
struct SolConfig_t {
    double elevationMask;             // degrees [15]
    double interval;                  // processing interval [30]
    std::int32_t useSystem[5];        // GPS, GLONASS, BDS, Galileo, QZSS; 0 = not used
    std::int32_t minPeriodEpochs;     // [10]
    std::int32_t modeRequest;         // 0 automatic, 1 L1, 2 L2, 3 L1L2, 4 Ln, 5 Lw, 6 Lc
    double singleFreqMaxBaseline;     // the automatic mode takes L1 below this length [10000]
    double singleFreqArMaxBaseline;   // L1 and L2 end with the float solution from here on [30000]
    std::int32_t usePreciseEphemeris; // leave 0: only StaticAPI takes precise orbits
    double outlierFactor;             // [3.5]
    double slipCeiling;               // cycles [0.25]
    double ratioThreshold;            // [1.8]
    double reservedThresholds[3];
    double phaseNoise;       // cycles [0.01]
    double periodLength;     // [7200]
    std::int32_t tropoModel; // 0 Hopfield, 1 Saastamoinen [1]
    double pressure;         // hPa [1013.25]
    double temperature;      // °C [15]
    double humidity;         // % [50]
    std::int32_t reservedFlag;
    std::int32_t startWeek; // this time window is stored, but limits nothing
    double startSecond;
    std::int32_t endWeek;
    double endSecond;
    std::int32_t galileoFreq1; // the first frequency is always E1 [1]
    std::int32_t galileoFreq2; // 2 E5a, 3 E5b [2]
    std::int32_t bdsFreq1;     // the first frequency is always B1I [1]
    /// 2 B2I, 3 B3I. Pass 3: beside another system, 2 leaves the satellites above PRN 18 unused.
    std::int32_t bdsFreq2;
    std::int32_t reserved[2];
    std::int32_t reservedOption;
    std::int32_t twoStationZenithDelay; // 1 = a zenith delay for each end of a long baseline [1]
};

struct SignalObs_t {
    double phase; // 0 = none
    double range; // 0 = none
    std::uint8_t unused1[8];
    std::uint8_t code; // signal code, listed in docs/solver-signals.md; 0 = empty slot
    std::uint8_t unused2[7];
};

struct SatelliteObs_t {
    static constexpr int MaxSignals = 8;

    std::uint8_t system; // 1 GPS, 2 GLONASS, 4 BDS, 8 Galileo, 16 QZSS
    std::int32_t prn;    // GLONASS: the slot; QZSS: 1 to 9
    std::uint32_t signalCount;
    SignalObs_t signalSlots[MaxSignals]; // not "signals", which is a macro for callers with Qt
};

struct EpochObs_t {
    static constexpr int MaxSatellites = 80;

    TimeStamp time; // the receiver's time tag
    std::uint32_t satelliteCount;
    SatelliteObs_t satellites[MaxSatellites];
};

/// The observations of one receiver, in time order.
struct Static_Obs_t {
    std::int32_t epochCount;
    EpochObs_t* epochs;
};

/// What the broadcast records of GPS, QZSS, BDS and Galileo begin with, in RINEX order.
struct KeplerElements_t {
    std::int32_t unused;
    std::int32_t prn;
    TimeStamp toc; // BDS: on BDS time
    double af0, af1, af2;
    std::int32_t issueOfData;
    double crs, deltaN, m0;
    double cuc, e, cus, sqrtA;
    double toe, cic, omega0, cis; // toe in seconds of the week
    double i0, crc, omega, omegaDot;
    double iDot;
};

/// A broadcast record of GPS or QZSS.
struct GpsNavRecord_t {
    KeplerElements_t elements;
    std::int32_t codesOnL2;
    std::int32_t week; // GPS week of toe
    std::int32_t l2PFlag;
    double accuracy;
    std::int32_t health; // 0 = usable
    double tgd;
    std::int32_t iodc;
    double transmissionTime;
    float fitInterval; // hours
};

struct BdsNavRecord_t {
    KeplerElements_t elements;
    std::int32_t week; // BDT week; not used: toe takes its week from toc
    double accuracy;
    std::int32_t health; // 0 = usable
    double tgd1, tgd2;
    double transmissionTime;
    std::int32_t aodc;
};

struct GalileoNavRecord_t {
    KeplerElements_t elements;
    std::int32_t dataSources;
    std::int32_t week; // week of toe, aligned with the GPS week as in RINEX
    double sisa;
    std::int32_t health; // 0 = usable
    double bgdE5aE1, bgdE5bE1;
    double transmissionTime;
};

/// The state vector is in km, km/s and km/s².
struct GlonassNavRecord_t {
    std::int32_t unused1;
    std::int32_t slot;
    TimeStamp time;   // tb, in UTC
    double clockBias; // −τn
    double gammaN;
    double frameTime;
    double x, vx, ax;
    std::int32_t health;
    double y, vy, ay;
    std::int32_t channel;
    double z, vz, az;
    std::int32_t age;
    std::uint8_t unused2[20];
};

struct BroadcastRecords_t {
    GpsNavRecord_t* gps;
    GlonassNavRecord_t* glonass;
    BdsNavRecord_t* bds;
    GalileoNavRecord_t* galileo;
    GpsNavRecord_t* qzss;
};

struct NavBodyData_Static_t {
    std::int32_t count[5]; // GPS, GLONASS, BDS, Galileo, QZSS
    BroadcastRecords_t records;
};

struct SolResult_t {
    double roverPosition[3]; // of the mark: base plus baseline
    double basePosition[3];
    double qualityScore; // 0 to 100
    std::int32_t mode;   // 1 L1, 2 L2, 3 L1L2, 4 Ln, 5 Lw, 6 Lc
    double baseline[3];  // rover minus base
    double length;
    double horizontalDistance;
    double heightDifference; // up component of the base, seen from the rover
    std::int32_t degreesOfFreedom;
    double varianceRatio;
    double ecefCovariance[9]; // row by row
    double neuCovariance[9];
    double positionSigma;
    double lengthSigma;
    double relativePrecision; // ppm
    double rms;
    double sigma0;
    double minDop[5]; // GDOP, PDOP, HDOP, VDOP, TDOP
    double maxDop[5];
    double ratio; // of the best period; compare it with the threshold before trusting the fix
};

/// One resolved ambiguity. Pairs are first and second frequency; 999 stands for "no residual".
struct AmbiguityRow_t {
    std::uint8_t system;
    std::int32_t prn;
    std::int32_t mode;
    std::int32_t firstEpoch, lastEpoch;
    std::int32_t startWeek;
    double startSecond;
    std::int32_t endWeek;
    double endSecond;
    double rms[2];
    double mean[2];
    double stdDev[2];
    std::int32_t used[2];
    std::int32_t rejected[2];
    double meanElevation; // degrees
    std::int32_t counters[2];
};

/// Set rowCount to 0 before a run: rows are appended behind those already counted.
struct Static_Message_t {
    static constexpr int MaxRows = 356;

    std::uint8_t unused[4288]; // never written either
    std::int32_t ambiguityCount;
    std::int32_t rowCount;
    AmbiguityRow_t rows[MaxRows];
};

/// Makes a solver; mask, interval and system switches are normalised in `config`. `status` becomes
/// 1 (accepted), 0 (no config, or no memory), -1 (invalid base) or -2 (invalid rover). Free the
/// handle whatever the status.
MOSTRANE_EXPORT std::uint64_t* InitStaticSolve(SolConfig_t* config, StationInfo_t* base,
                                               StationInfo_t* rover, int* status);

/// Solves one baseline on the calling thread and returns a STATIC_SOLVE_STATUS. Either navigation
/// input may be null. `result` and `message` are written only when this run ends with the "fixed
/// succeeded" code of its mode. A handle serves one thread at a time; ephemerides and surface
/// weather are shared by all handles of the process.
MOSTRANE_EXPORT int GetStaticSolveResult(const Static_Obs_t* base, const Static_Obs_t* rover,
                                         const NavBodyData_Static_t* firstNav,
                                         const NavBodyData_Static_t* secondNav,
                                         std::uint64_t* handle, SolResult_t* result,
                                         Static_Message_t* message);

/// Copies the text of a state code into `text` (256 bytes); an unknown code leaves it unchanged.
MOSTRANE_EXPORT char* GetStaticSolveState(int code, char* text);

MOSTRANE_EXPORT void FreeStaticSolve(std::uint64_t* handle);

/// Writes version, build date and build time into `text` (31 bytes).
MOSTRANE_EXPORT char* GetStaticSolveLibVersion(char* text);

static_assert(sizeof(StationInfo_t) == 80);
static_assert(sizeof(SolConfig_t) == 232);
static_assert(offsetof(SolConfig_t, outlierFactor) == 72);
static_assert(offsetof(SolConfig_t, pressure) == 144);
static_assert(offsetof(SolConfig_t, galileoFreq1) == 200);
static_assert(sizeof(SignalObs_t) == 32);
static_assert(offsetof(SignalObs_t, code) == 24);
static_assert(sizeof(SatelliteObs_t) == 272);
static_assert(sizeof(EpochObs_t) == 21784);
static_assert(sizeof(Static_Obs_t) == 16);
static_assert(sizeof(KeplerElements_t) == 184);
static_assert(offsetof(KeplerElements_t, toe) == 112);
static_assert(sizeof(GpsNavRecord_t) == 248);
static_assert(offsetof(GpsNavRecord_t, week) == 188);
static_assert(offsetof(GpsNavRecord_t, health) == 208);
static_assert(sizeof(BdsNavRecord_t) == 240);
static_assert(offsetof(BdsNavRecord_t, health) == 200);
static_assert(sizeof(GalileoNavRecord_t) == 232);
static_assert(offsetof(GalileoNavRecord_t, week) == 188);
static_assert(offsetof(GalileoNavRecord_t, health) == 200);
static_assert(sizeof(GlonassNavRecord_t) == 160);
static_assert(offsetof(GlonassNavRecord_t, channel) == 104);
static_assert(sizeof(NavBodyData_Static_t) == 64);
static_assert(sizeof(SolResult_t) == 400);
static_assert(offsetof(SolResult_t, ecefCovariance) == 128);
static_assert(offsetof(SolResult_t, ratio) == 392);
static_assert(sizeof(AmbiguityRow_t) == 128);
static_assert(offsetof(AmbiguityRow_t, rms) == 48);
static_assert(offsetof(AmbiguityRow_t, meanElevation) == 112);
static_assert(sizeof(Static_Message_t) == 49864);
