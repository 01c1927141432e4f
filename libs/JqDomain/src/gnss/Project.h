#pragma once

#include "coordinates/CoordinateRecords.h"
#include "gnss/BaselineTaskRecords.h"
#include "gnss/DroneFlightRecords.h"
#include "gnss/NetworkRecords.h"
#include "gnss/ObservationRecords.h"
#include "tables/TableRecords.h"

#include <array>
#include <map>
#include <string>
#include <vector>

namespace JqDomain::Gnss {

/// The folders beside a project file.
inline constexpr std::array<const char*, 6> ProjectWorkSubfolders = {
    "observations", "navigation", "solutions", "residuals", "logs", "temp"};

/// A GNSS project, whole. Paths are absolute. Copies are independent, but share the handles: the
/// temporary files behind them last as long as any copy does.
struct Project {
    // Where the open project lies; never stored.
    std::string workingDirectory; // "temp" beside the project file
    std::string projectFilePath;  // empty until the first save
    std::string filePrefix;       // begins the names of its files; empty: follows the file's name
    std::string saveId;           // of the save that it was read from; empty: never read
    std::string workingCachePath;
    TemporaryPathHandle workspaceHandle;                  // keeps the working cache
    std::map<std::string, std::string> independentCaches; // asset id -> cache not yet saved
    std::vector<TemporaryPathHandle> runtimeHandles;      // keep the independent caches

    // Baseline processing.
    std::map<std::string, std::string> cachedFiles; // source path -> asset id
    std::vector<ObservationFile> files;
    std::vector<DroneFlight> droneFlights;
    std::vector<std::string> navigationFiles;
    std::vector<BaselineTask> tasks;
    std::vector<DeletedBaselineTask> deletedTasks;
    ProcessingSettings processingSettings;

    // The network.
    std::string name = "未命名控制网";
    std::string frame = "CGCS2000";
    std::string epoch;
    std::string qualityStandard = "GBT18314_2024";
    std::string qualityGrade = "D";
    std::string referencePoint;
    Triple referenceCoordinate{}; // geocentric
    bool hasReference = false;
    double residualLimit = 3.0;
    double baselineCheckFixedError = 0.01;
    double baselineCheckProportionalErrorPpm = 1.0;
    double configuredNetworkReferenceFactor = 10.0;
    std::vector<Baseline> importedBaselines; // the tasks keep theirs: see NetworkBaselines
    std::vector<ControlPoint> controls;
    std::vector<CommonPointRow> coordinateParameterRows;
    PlaneFitParameters commonPointFit; // what they gave when it was applied last
    std::vector<std::string> history;  // the change log
    std::vector<ApproximateStation> approximateStations;
    GaussProjectionSettings projection{
        .forward = {.Type = HeightFittingType::Plane}}; // the target coordinate system
    ProjectionPlaneSettings projectionPlanes;
    EllipsoidParameters sourceEllipsoid;

    bool operator==(const Project&) const = default;
};

struct [[nodiscard]] ProjectReadResult {
    bool success = false;
    std::string message;
    Project project;
    TableNotes notes{}; // of a table of control points
};

} // namespace JqDomain::Gnss
