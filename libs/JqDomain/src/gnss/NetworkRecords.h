#pragma once

#include "gnss/GnssValues.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace JqDomain::Gnss {

/// A solved or imported vector between two stations.
struct Baseline {
    std::string id;
    std::string from;
    std::string to;
    Triple delta{}; // geocentric, to minus from
    Covariance covariance{};
    bool enabled = true; // takes part in the adjustment
    std::string source;
    std::uint32_t sourceLine = 0;
    int survey = 0; // from 1: imported baselines that later exports of one survey correct
    std::string observationStart;
    std::string observationEnd;
    std::string ppkBaseCoordinateSource;
    Triple ppkBaseGeodetic{};
    std::string ppkBaseWarning;  // the base stood elsewhere, and all positions are as far off
    std::string observationMode; // "Static", "Kinematic", "PpkPoint"
    std::string solutionStatus;  // such as "Fixed"
    std::string frequencyMode;
    bool hasRatio = false;
    double ratio = 0;
    bool hasRatioDiagnostics = false; // the next three are known
    double ratioThreshold = 0;
    double previousRatio1 = 0;
    double previousRatio2 = 0;
    bool hasRms = false;
    double rms = 0;
    int satellites = 0;
    int solutionEpochs = 0;
    int fixedEpochs = 0;
    int qualifiedEpochs = 0;
    int expectedEpochs = 0;
    bool hasSegmentConsistency = false; // the next three are known
    bool segmentConsistencyConflict = false;
    int segmentFixedCount = 0; // 0 to 2
    double segmentMaximumDifferenceMeters = 0;
    std::vector<std::string> processingAttempts;
    std::vector<std::string> excludedSatellites;
    std::string observationUsageSignature;
    std::string processingModelSignature;
    int observationUsageEpochs = 0;
    int observationUsageSignals = 0;

    bool operator==(const Baseline&) const = default;
};

/// A continuous trajectory: it never enters the static network.
inline bool IsTrajectorySolution(const Baseline& baseline)
{
    return baseline.observationMode == "Kinematic";
}

inline bool IsRecordPointSolution(const Baseline& baseline)
{
    return baseline.observationMode == "PpkPoint";
}

enum class ControlPointUse { Weighted = 0, Fixed = 1, Check = 2, Excluded = 3 };

/// Stands before the source of a control point that was made of a station; that of the station
/// follows.
inline constexpr char AddedControlSource[] = "从站点添加；坐标来源：";

/// The `precisionSource` of a point whose weights are estimated.
inline constexpr char AutomaticPrecisionSource[] = "七参数稳健拟合与方差分量估计";

/// A position, a place on the target plane and a height there. Each is known, typed or by a file,
/// or computed: then it only follows the network. docs/known-values.md tells what that means.
struct ControlPoint {
    std::string id;
    Triple coordinate{}; // geocentric
    ControlPointUse use = ControlPointUse::Weighted;
    double horizontalSigma = 0;
    double verticalSigma = 0;
    bool horizontal = true; // which components constrain the network
    bool vertical = true;
    std::string source;
    std::string precisionSource;
    std::array<std::string, 7> originalFields{}; // the imported row as read: 4 or 7 are used
    bool automaticWeight = false;
    Triple target{}; // north, east and height in the target system
    bool hasTarget = false;
    bool hasTargetHeight = true;      // false: the target is a plane position with a height of 0
    bool targetHorizontal = false;    // held in the plane adjustment and used in the plane fit
    bool targetVertical = false;      // the same for the height
    bool hasComputedPosition = false; // the coordinate
    bool hasComputedPlace = false;    // north and east of the target
    bool hasComputedHeight = false;   // of the target
    bool hasGeodeticInput = false;
    Triple geodeticInput{};

    /// Whoever fixes or weights a computed position gives it, as it stands, until he unticks it.
    /// North and east tell better where the point is.
    bool HasKnownPosition() const
    {
        const bool isHeldByHand =
            use == ControlPointUse::Fixed || (use == ControlPointUse::Weighted && !automaticWeight);
        return !hasComputedPosition || (isHeldByHand && !HasKnownPlace());
    }
    bool HasComputedValues() const
    {
        return hasComputedPosition || hasComputedPlace || hasComputedHeight;
    }
    bool HasKnownPlace() const { return hasTarget && !hasComputedPlace; }
    bool HasKnownHeight() const { return hasTarget && hasTargetHeight && !hasComputedHeight; }
    /// Ticked, and known.
    bool FitsPlane() const { return targetHorizontal && HasKnownPlace(); }
    bool FitsHeight() const { return targetVertical && HasKnownHeight(); }

    /// A height that isn't there can't take part in the height fit either.
    void SetTargetHeight(std::optional<double> height)
    {
        hasTargetHeight = height.has_value();
        target[2] = height.value_or(0);
        targetVertical &= hasTargetHeight;
    }

    bool operator==(const ControlPoint&) const = default;
};

/// The `source` of a position that the user typed.
inline constexpr char TypedStationSource[] = "站点属性";

struct ApproximateStation {
    std::string id;
    Triple geodetic{};
    std::string source; // such as "PPK固定解"

    bool operator==(const ApproximateStation&) const = default;
};

/// A common point as typed.
struct CommonPointRow {
    std::array<std::string, 7> texts{}; // its name, three source coordinates, three target ones
    bool fitsPlane = false;
    bool fitsHeight = false;
    /// Of the control point that the row follows: "1" or "0" for each fit, and "-" if it takes part
    /// in nothing at all. Empty if the user has typed or imported the row here.
    std::string ownSwitches{};

    const std::string& Name() const { return texts[0]; }
    const std::string& Source(std::size_t axis) const { return texts[1 + axis]; }
    const std::string& Target(std::size_t axis) const { return texts[4 + axis]; }

    bool operator==(const CommonPointRow&) const = default;
};

struct ProjectionPlaneSegment {
    std::string firstPoint;
    std::string lastPoint;
    std::string basePoint;
    std::string directionPoint;
    double centralMeridian = 0;
    double projectionHeight = 0;
    std::uint32_t referencePlane = 0;

    bool operator==(const ProjectionPlaneSegment&) const = default;
};

/// How a long line is cut into projection planes.
struct ProjectionPlaneSettings {
    bool multiple = true;
    bool externalOrigin = false;
    double heightDifference = 300.0;
    std::uint32_t consecutivePoints = 3;
    std::uint32_t requestedPlanes = 0; // 0: as many as needed
    std::vector<ProjectionPlaneSegment> planes;
    std::vector<std::string> pointOrder;

    bool operator==(const ProjectionPlaneSettings&) const = default;
};

} // namespace JqDomain::Gnss
