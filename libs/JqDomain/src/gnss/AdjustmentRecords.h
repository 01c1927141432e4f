#pragma once

#include "coordinates/CoordinateRecords.h"
#include "gnss/AdjustedPoint.h"
#include "gnss/ComparisonRecords.h"
#include "gnss/NetworkRecords.h"
#include "gnss/QualityCheckRecords.h"
#include "gnss/ScreeningRecords.h"

#include <memory>

namespace JqDomain::Gnss {

enum class AdjustmentMode {
    Free = 0,           // the corrections of all points sum to zero
    Weighted = 1,       // weighted controls are observations, fixed ones are held
    Rigid = 2,          // weighted and fixed controls are held
    TwoDimensional = 3, // controls are held at their target-plane coordinates
};

constexpr const char* AdjustmentModeText(AdjustmentMode mode)
{
    switch (mode) {
    case AdjustmentMode::Free:
        return "自由网";
    case AdjustmentMode::Weighted:
        return "带权约束";
    case AdjustmentMode::TwoDimensional:
        return "二维约束";
    default:
        return "刚性约束";
    }
}

/// One baseline after the adjustment. Triples are X, Y, Z.
struct BaselineResidual {
    std::string id;
    Triple residual{}; // adjusted minus observed
    double observedLength = 0;
    Triple adjustedDelta{};
    double adjustedLength = 0;

    Covariance adjustedCofactor{};
    Covariance residualCofactor{};
    double horizontalCofactor = 0; // of the adjusted vector, at its midpoint
    double verticalCofactor = 0;

    bool precisionValid = false; // the values below, scaled by sigma0, exist
    Triple sigmaDelta{};
    Triple sigmaResidual{};
    double sigmaHorizontal = 0;
    double sigmaVertical = 0;
    double sigmaTotal = 0;
    double sigmaLength = 0;
    double relativeLengthPrecision = 0; // sigmaLength / adjustedLength
    double relativeTotalPrecision = 0;  // sigmaTotal / adjustedLength

    bool anyTestable = false;
    std::array<bool, 3> testable{}; // other observations control this component
    double maxStandardizedResidual = 0;
    Triple tau{};
    std::array<bool, 3> tauExceeded{};

    bool hasFreeResidual = false; // constrained results only
    Triple freeResidual{};

    bool checked = false;
    bool checkExceeded = false;
    Triple checkValues{}; // the residual, less the free network's when constrained
    double checkLimit = 0;
    std::array<bool, 3> componentExceeded{};
};

/// Adjusted point minus control coordinate, in the control's local frame.
struct ControlResidual {
    std::string id;
    ControlPointUse use = ControlPointUse::Weighted;
    double east = 0;
    double north = 0;
    double up = 0;
};

/// Adjusted point minus target, on the target plane.
struct TargetResidual {
    std::string id;
    double dx = 0; // north
    double dy = 0; // east
    double dH = 0;
    bool horizontal = false; // the component was held
    bool vertical = false;
};

/// Two-sided test of vTPv against the project's network reference factor.
struct ChiSquareTest {
    double alpha = 0.046;
    bool tested = false;
    bool passed = false;
    double statistic = 0;
    double lower = 0;
    double upper = 0;
    double target = 0; // midway between the bounds
    bool suggestedFactorValid = false;
    double suggestedReferenceFactor = 0; // would put the statistic on the target
    bool suggestedFactorPassed = false;
    double suggestedFactorStatistic = 0;
    double sigmaRatio = 0; // sigma0 / suggestedReferenceFactor
    std::string note;      // why it was not tested
};

/// Outlier test of single residual components; alpha is shared over all of them.
struct TauTest {
    double alpha = 0.01;
    bool tested = false;
    double critical = 0;
    int testableComponents = 0;
    int flaggedComponents = 0;
    int flaggedBaselines = 0;
    std::string note; // why it was not tested
};

/// Stands where heights are left out because none was constrained.
inline constexpr char UnusableHeightsNote[] = "未约束高程，成果的高程不可使用";

/// One network adjustment. Read-only once made, except for the stamp in `revision`.
struct [[nodiscard]] AdjustmentResult {
    bool valid = false;
    bool canceled = false;
    bool positioned = false; // the coordinates are geocentric, not merely relative
    /// By a control point, or by the datum of a free network. Otherwise the network takes up a
    /// scale difference by rising or sinking, easily by a hundred metres: only its plane
    /// coordinates are good.
    bool heightConstrained = false;
    bool liesAsFree = false; // no known position holds it: it lies as the free network does
    AdjustmentMode mode = AdjustmentMode::Free;
    std::uint64_t revision = 0;
    std::string datumText;
    std::string message;
    std::vector<std::string> notes;

    int observationCount = 0;
    int unknownCount = 0;
    int degreesOfFreedom = 0;
    double vtpv = 0;
    double sigma0 = 0;
    int checkedBaselines = 0;
    int exceededBaselines = 0;
    int exceededComponents = 0;
    ChiSquareTest chiSquare;
    TauTest tau;
    std::string weakestPoint;
    std::string weakestBaseline;

    GaussProjectionSettings coordinateSystem;          // of the points' plane coordinates
    std::vector<AdjustedPoint> points;                 // by name
    std::vector<BaselineResidual> baselines;           // the enabled ones, in project order
    std::vector<BaselineGeometryRow> baselineGeometry; // all, in project order
    std::vector<ControlResidual> controlResiduals;
    std::vector<TargetResidual> targetResiduals;

    std::vector<ControlScreeningEntry> controlWeights;
    bool autoWeighted = false;
    double autoWeightSigmaH = 0;
    double autoWeightSigmaV = 0;
    int autoWeightIterations = 0;
    SevenParameters sevenParameters;
    double varianceFactor = 1; // by which the baseline covariances were multiplied

    std::shared_ptr<const ObservationQuality> rawQuality;
    QualityCheckSet qualityChecks;
    std::shared_ptr<const AdjustmentResult> freeResult; // of a constrained result
};

} // namespace JqDomain::Gnss
