#pragma once

#include "StaticAPI.h"
#include "foundation/Positions.h"
#include "foundation/ResidualList.h"

namespace mostrane {

/// The observable of a solution, numbered as in the exported records.
enum FrequencyMode : int {
    ModeNone = 0, // as a request: automatic
    ModeL1 = 1,
    ModeL2 = 2,
    ModeL1L2 = 3,
    ModeLn = 4, // narrow lane
    ModeLw = 5, // wide lane
    ModeLc = 6, // ionosphere-free
};

/// One ambiguity of a float or fixed solution. Pairs are first and second frequency.
struct AmbRstInfo {
    int status = 0;      // the class of its AmbiguityPara, which sets its weight
    int status2 = 0;     // the same for the second frequency of an L1L2 pair
    int fixedMarker = 0; // 1 on entries that ambiguity resolution produced
    int satellite = -1;
    int firstEpoch = -1;
    int lastEpoch = -1;
    Epoch startTime{}, endTime{};
    std::array<double, 2> rms{}; // of the residuals in its span; NoResidual when there are none
    std::array<double, 2> mean{};
    std::array<double, 2> stdDev{};
    int mode = ModeL1;
    std::array<int, 2> used{}; // observations of the last pass
    std::array<int, 2> rejected{};
    std::array<double, 2> value{}; // cycles
    double meanElevation = 0;      // degrees
    int prn = 0;
    int system = 0;
    int tag = 0; // free for ambiguity resolution
};
using AmbRstInfoList = RecordList<AmbRstInfo, "AmbRstInfoList">;

/// A baseline with its precision, in metres.
struct SolveResult {
    int mode = ModeNone;
    XYZPosition baseline; // rover minus base
    double length = 0;
    double horizontalDistance = 0;
    double heightDifference = 0; // up component of the base, seen from the rover
    int degreesOfFreedom = 0;
    double varianceRatio = 0; // sigma0² over the a-priori variance
    kerv::dMatrix ecefCovariance{3, 3};
    kerv::dMatrix neuCovariance{3, 3};
    double positionSigma = 0;
    double lengthSigma = 0;
    double relativePrecision = 0; // ppm
    double rms = 0;
    double sigma0 = 0;
    double usageRatio = 0;
    std::array<double, 5> minDop{}; // GDOP, PDOP, HDOP, VDOP, TDOP; fixed solutions only
    std::array<double, 5> maxDop{};
};

struct SolveResultTD : SolveResult {};

/// What float and fixed solutions share.
struct DoubleDifferenceResult : SolveResult {
    AmbRstInfoList ambiguities;
    ResidualList residuals; // of the last pass

    /// Recomputes rms, mean and stdDev of every ambiguity from the residuals in its span.
    void RefreshResidualStatistics();
};

struct SolveResultFloat : DoubleDifferenceResult {
    kerv::dMatrix ambiguityCovariance{3, 3};
};

struct SolveResultFixed : DoubleDifferenceResult {
    double ratio = 0;
    STATIC_FIX_DOUBT doubt = STATIC_FIX_TRUSTED;

    /// What callers compare with their threshold.
    double TrustedRatio() const { return doubt == STATIC_FIX_TRUSTED ? ratio : 1; }
};

using SolveResultFloatList = RecordList<SolveResultFloat, "SolveResultFloatList">;
using SolveResultFixedList = RecordList<SolveResultFixed, "SolveResultFixedList">;

/// The solutions of a solver, in the order in which they were produced.
struct ResultManage {
    int mode = ModeNone;
    SolveResultTD tdResult;
    SolveResultFloatList floatResults;
    SolveResultFixedList fixedResults;

    /// The newest record of a mode, or an empty one (ModeNone). Valid until its list grows.
    const SolveResultFixed& GetFixedResult(int wantedMode) const;
};

} // namespace mostrane
