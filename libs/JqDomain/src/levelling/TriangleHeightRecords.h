#pragma once

#include <array>
#include <string>
#include <vector>

// Trigonometric levelling with a total station. Angles are packed d.mmss, as the instruments
// record them; `twoI` and `roundDifference` are arc seconds.
namespace JqDomain {

/// The slope distance of a shot that measured angles only.
inline constexpr double NoSlopeDistance = -9;

/// Observation codes that chain targets into a segment: its first, inner and last targets.
inline constexpr char SegmentStartCode[] = "1081";
inline constexpr char SegmentCodePrefix[] = "108";
inline constexpr char SegmentEndCode[] = "1082";

struct TriangleHeightCorrection {
    bool applyCurvatureRefraction = false;
    double refractionCoefficient = 0.14;
    double earthRadius = 6378137.0;
    bool applyProjectionCorrection = false; // in the station book only
    double projectionCorrection = 0;
};

struct TriangleHeightSingleRequest {
    double zenithAngle = 0; // packed d.mmss: 90.3015 is 90°30′15″
    double slopeDistance = 0;
    double instrumentHeight = 0;
    double targetHeight = 0;
    TriangleHeightCorrection correction;
};

struct [[nodiscard]] TriangleHeightSingleResult {
    bool success = false;
    double horizontalDistance = 0;
    double heightDifference = 0; // ground to ground
    std::string message;
};

/// One record of a GT3 or HVS file: a shot, or a new station with its orientation shot.
struct TriangleHeightObservation {
    bool isStation = false;
    std::string pointName; // empty for a station
    std::string code;
    double horizontalAngle = 0;
    double zenithAngle = 0;
    double slopeDistance = 0;
    double targetHeight = 0;
    std::string stationName; // these three for a station only
    double instrumentHeight = 0;
    std::string stationTargetName;

    bool HasDistance() const { return slopeDistance > 0; }
};

struct [[nodiscard]] HvsConversionResult {
    bool success = false;
    std::string outputPath;
    int stations = 0;
    int observations = 0;
    int warningCount = 0;
    std::vector<std::string> warnings;
    std::string message;
};

/// One target, once on each face.
struct TargetRound {
    double zenithLeft = 0;
    double zenithRight = 0;
    double slopeLeft = 0;
    double correctedZenith = 0; // free of the index error
    double twoI = 0;            // left + right - 360°
    double targetHeight = 0;
    double heightDifference = 0; // as the target's, without corrections
};

/// One target, observed in two rounds or more. The means are those of all rounds.
struct TwoRoundTargetReduction {
    std::string pointName;
    bool hasCountedName = false; // each shot has a name of its own, so this is no point's name
    std::string code;
    double horizontalAngle = 0;      // face left
    std::vector<TargetRound> rounds; // two at least; a single one stands twice
    double meanTwoI = 0;
    double meanCorrectedZenith = 0;
    double roundDifference = 0; // between the highest and the lowest
    double horizontalDistance = 0;
    double heightDifference = 0; // from the instrument's axis to the ground point
};

/// One set-up between two targets.
struct StationBookRow {
    std::string stationName;
    TwoRoundTargetReduction back;
    TwoRoundTargetReduction fore;
    double sightDistanceDifference = 0; // back minus fore; 0 without a fore target
    bool hasFore = false;
    bool isSidePoint = false; // a further target of the station before, in `back`
};

struct TriangleHeightBookRequest {
    std::string inputPath;
    std::string outputPath;
    TriangleHeightCorrection correction;
};

struct [[nodiscard]] TriangleHeightBookResult {
    bool success = false;
    std::string outputPath;
    int stations = 0;
    int dataRows = 0;
    std::vector<std::string> logLines; // what the surveyor should check; also after a failure
    std::string message;
};

/// For the two steps that write two text files each: HVS to calculation data and its handbook
/// table, and calculation data to the detail and the summary table.
struct TriangleHeightFileRequest {
    std::string inputPath;
    std::string firstOutputPath;
    std::string secondOutputPath;
    TriangleHeightCorrection correction;
    int roundsPerGroup = 1;  // rounds per target, of two shots each
    bool singleFace = false; // every shot is a target of its own
};

struct HvsTargetReduction {
    std::string pointName;
    std::string code;
    double meanZenith = 0;
    double meanSlope = 0;
    double targetHeight = 0;
    double horizontalDistance = 0;
    double heightDifference = 0; // from the instrument's axis to the ground point
};

using HandbookRow = std::array<std::string, 15>;

struct [[nodiscard]] CalculationDataResult {
    bool success = false;
    std::string dataPath;
    std::string tablePath;
    std::string dataText;
    std::vector<HandbookRow> rows;
    int groups = 0; // segments in `dataText`
    int warningCount = 0;
    std::vector<std::string> warnings;
    std::string message;
};

/// The tables hold every segment that could be computed, also without `success`.
struct [[nodiscard]] SegmentCalculationResult {
    bool success = false;
    std::string detailPath;
    std::string summaryPath;
    std::string detailText;
    std::string summaryText;
    int errorCount = 0;
    int warningCount = 0;
    std::vector<std::string> messages; // errors and warnings, in order
    std::string message;
};

} // namespace JqDomain
