#pragma once

#include "app/SystemResourceSnapshot.h"
#include "pointcloud/PointCloudRecords.h"

#include <vector>

// How far the overlapping strips of one LiDAR sortie lie apart in height. Times are seconds on the
// scale of its trajectories; strips count from 0, and from 1 in texts.
namespace JqDomain {

struct FlightLayerAnalysisRequest {
    std::string projectPath; // the sortie's own package is kept below it
    std::string sortieId;
    std::string lasPath; // only used without `lasFiles`
    std::vector<std::string> lasFiles;
    std::string jlasPath; // a package of the whole folder, when there is one
    std::vector<std::string> sbetFiles;
    std::vector<std::string> smrmsgFiles;
    std::string temporaryDirectory;
    double gridSize = 5; // 1 to 50
    std::uint64_t maxPreviewPoints = 350000;
};

struct FlightLayerAnalysisBudget {
    bool ok = false;
    std::uint64_t systemReserveBytes = 0;
    std::uint64_t taskBudgetBytes = 0;
    std::uint64_t sampleCap = 0;
    unsigned concurrency = 1; // only reported
    std::string summary;      // or why it isn't ok
};

struct FlightLayerStrip {
    int index = -1;
    int segmentIndex = -1;
    double startGpsTime = 0;
    double endGpsTime = 0;
    double direction = 0; // of travel, radians from east
    double length = 0;
    MapExtent extent; // of its trajectory
    std::uint64_t sampleCount = 0;
};

struct FlightLayerTrackSegment {
    int index = -1;
    std::vector<int> sourceFiles; // places in `sbetFiles`
    int sourcePart = -1;          // the number of the piece within its first file
    double startGpsTime = 0;
    double endGpsTime = 0;
    std::uint64_t positionCount = 0;
    bool splitByBreak = false;
};

struct FlightLayerTrackPoint {
    double gpsTime = 0;
    double x = 0;
    double y = 0;
    double z = 0;
    int stripIndex = -1;
    int segmentIndex = -1; // after a discovery: the running number of its SBET file
    int sortieIndex = -1;  // only after a discovery
};

struct FlightLayerPreviewPoint {
    double x = 0;
    double y = 0;
    double z = 0;
    double residual = 0; // half of its strip's height above the others in this cell
    double correctedResidual = 0;
    double correction = 0; // to be added to z
    int stripIndex = -1;
    bool hasResidual = false;
    bool corrected = false; // `correctedResidual` is known
};

/// Distances are along the normal, and positive where the first strip lies above the second.
struct FlightLayerOverlapPair {
    int firstStrip = 0;
    int secondStrip = 0;
    std::uint64_t reliablePlanes = 0;
    std::uint64_t samplePoints = 0;
    std::uint64_t candidateCells = 0;
    std::uint64_t rejectedCells = 0;       // the next four together
    std::uint64_t insufficientSupport = 0; // not told from `fitFailed`, so 0
    std::uint64_t fitFailed = 0;
    std::uint64_t normalInconsistent = 0;
    std::uint64_t distanceOutliers = 0;
    double medianNormalDifference = 0;
    double mad = 0;
    double rmse = 0;
    double p95NormalDifference = 0;
    double roughness = 0;
    double medianNormalAngle = 0;
    bool reliable = false; // the statistics are valid
    bool jumps = false;    // the outliers look like a trajectory that jumps on its way
    MapExtent extent;
};

struct FlightLayerDiagnosisSummary {
    std::uint64_t usablePairs = 0;
    std::uint64_t noReliablePlanePairs = 0;
    std::uint64_t stableOffsetPairs = 0;
    std::uint64_t medianAtLeast10cmPairs = 0;
    std::uint64_t p95Over30cmPairs = 0;
    std::uint64_t roughnessOver10cmPairs = 0;
    double weightedMedianNormalDifference = 0;
    bool layeringFlagged = false;
};

struct FlightLayerStripParameters {
    int stripIndex = -1;
    bool participates = false;
    double heightCorrection = 0; // at the network's reference centre
    double equivalentRoll = 0;   // degrees; rises towards north
    double equivalentPitch = 0;  // degrees; falls towards east
};

/// Of the distances between strips, before and after the correction.
struct FlightLayerValidationFigures {
    std::uint64_t count = 0;
    double medianBefore = 0;
    double medianAfter = 0;
    double p95Before = 0;
    double p95After = 0;
    double rmseBefore = 0;
    double rmseAfter = 0;
    double rmseImprovementPercent = 0;
};

/// One correction for each strip. They sum to zero, unless some strips had to stay where they are.
struct FlightLayerRigidNetwork {
    bool attempted = false;
    bool evaluated = false; // a decision was reached
    bool accepted = false;  // only then may the corrections be used
    int iterations = 0;
    std::uint64_t selectionConstraints = 0;
    std::uint64_t blindValidationConstraints = 0;
    std::uint64_t reliableEdges = 0;
    std::uint64_t networkStrips = 0;
    std::uint64_t blindPairs = 0;
    std::uint64_t blindStablePairs = 0;
    std::uint64_t blindDegeneratePairs = 0;
    double referenceX = 0;
    double referenceY = 0;
    double pivotRatio = 0;
    double maxCorrection = 0;
    std::vector<FlightLayerStripParameters> stripParameters; // one for each strip
    FlightLayerValidationFigures selectionStatistics;
    FlightLayerValidationFigures blindStatistics;
    std::string state;
};

struct SmrmsgAccuracySummary {
    bool available = false;
    bool exceeded = false;
    std::int64_t samples = 0;
    double horizontalP95 = 0;
    double verticalP95 = 0;
    double rollP95 = 0; // minutes of arc
    double pitchP95 = 0;
    double headingP95 = 0;
};

/// After a failure or a cancel it holds what was known by then.
struct [[nodiscard]] FlightLayerAnalysisResult {
    bool success = false;
    bool canceled = false;
    bool layeringSignificant = false;
    std::string projectPath;
    std::string sortieId;
    std::string firstTile;
    std::vector<std::string> lasFiles;
    std::string jlasPath;
    std::vector<std::string> sbetFiles; // by their start
    std::string coordinateReference;
    std::uint64_t totalPoints = 0;
    std::uint64_t sampledPoints = 0;
    double gridSize = 0;
    double residualDisplayRange = 0.1;
    PointCloudBounds bounds;

    JqShared::SystemResourceSnapshot resources; // before the run
    FlightLayerAnalysisBudget budget;
    std::uint64_t peakWorkingSetBytes = 0;
    std::uint64_t adoptedPlaneConstraints = 0;
    unsigned autoDownscaleCount = 0;

    std::vector<FlightLayerStrip> strips; // by their start
    std::vector<FlightLayerOverlapPair> overlapPairs;
    std::vector<FlightLayerPreviewPoint> previewPoints;
    std::vector<FlightLayerTrackPoint> trackPoints; // at most 100,000
    std::vector<FlightLayerTrackSegment> trackSegments;
    std::uint64_t sampledTrackPositions = 0;
    std::uint64_t trackBreakCount = 0;
    double minGapThreshold = 0;
    double maxGapThreshold = 0;
    std::string trajectorySummary;

    std::uint64_t l3CheckedPoints = 0;
    std::uint64_t l3ReturnAnomalies = 0;
    std::uint64_t l3Duplicates = 0;
    std::uint64_t assignedPoints = 0;
    std::uint64_t unassignedPoints = 0;
    std::string l3Summary;

    FlightLayerDiagnosisSummary diagnosis;
    FlightLayerRigidNetwork rigidNetwork;
    SmrmsgAccuracySummary navigationAccuracy;
    std::string conclusion;
    std::vector<std::string> warnings;
    std::string message;
};

enum class FlightLayerAnalysisStage {
    CheckInput,
    IdentifyStrips,
    SamplePointCloud,
    BuildOverlap,
    DensifyOverlap,
    ComputeMetrics,
    PreparePreview
};

/// A count that doesn't apply is 0.
struct FlightLayerAnalysisProgress {
    FlightLayerAnalysisStage stage = FlightLayerAnalysisStage::CheckInput;
    int percent = 0;
    std::string message;
    std::uint64_t processedPoints = 0; // files, during a discovery
    std::uint64_t totalPoints = 0;
    std::uint64_t keptSamples = 0;
    std::uint64_t workingSetBytes = 0;
};

/// May be empty.
using FlightLayerProgressCallback = std::function<void(const FlightLayerAnalysisProgress&)>;

struct [[nodiscard]] FlightLayerReportResult {
    bool success = false;
    std::string path;
    std::string message;
};

/// One flight: SBET files that follow each other within 90 s.
struct TerraSortie {
    std::string id;
    std::string label;
    double startGpsTime = 0;
    double endGpsTime = 0;
    std::vector<std::string> sbetFiles;
    std::vector<std::string> smrmsgFiles;
    std::vector<std::string> lasFiles; // within 750 m of its track's extent
    std::uint64_t totalPoints = 0;
    std::uint64_t totalBytes = 0;
};

struct [[nodiscard]] TerraProjectDiscoveryResult {
    bool success = false;
    bool canceled = false;
    std::string folderPath;
    std::string projectRoot; // the folder that the tiles share
    std::string trajectoryRoot;
    std::vector<std::string> lasFiles;
    std::vector<std::string> jlasFiles;
    std::string outdatedPackage; // the folder's, when it was built from other tiles
    std::uint64_t totalPoints = 0;
    std::uint64_t totalBytes = 0;
    std::vector<TerraSortie> sorties;
    std::vector<FlightLayerTrackPoint> trackPoints;
    std::vector<std::string> warnings;
    std::string message;
};

} // namespace JqDomain
