#pragma once

#include "gnss/NetworkRecords.h"
#include "gnss/ProcessingSettings.h"

#include <string>
#include <utility>
#include <vector>

// Times named ...Gps are seconds since 1970-01-01 00:00:00 on the GPS time scale.
namespace JqDomain::Gnss {

/// The user's choice for one satellite of one task.
struct ObservationSelection {
    std::string satellite; // "G05", "C21", "127"
    bool enabled = true;
    std::vector<std::pair<double, double>> excluded; // start, end: ascending, not touching

    bool operator==(const ObservationSelection&) const = default;
};

/// One unit of processing: a base file, a rover and their common window.
struct BaselineTask {
    int recordIndex = 0; // 0: the whole rover file; n: its record point n
    std::string id;
    std::string fromFile; // ids of observation files
    std::string toFile;
    std::string from; // station names
    std::string to;
    std::string startUtc;
    std::string endUtc;
    std::string solutionMode = "auto"; // or "l1", "lc", "lc-ar"
    bool hasOwnSettings = false;
    ProcessingSettings processingSettings;
    std::vector<ObservationSelection> observationSelections;
    double startGps = 0;
    double endGps = 0;
    bool processingEnabled = true;
    bool hasResult = false;
    bool current = false;          // the result comes from the present inputs
    bool adjustmentManual = false; // the user set result.enabled
    std::string adjustmentReason;
    std::string state = "未处理";
    std::string message;
    std::string configuration;
    std::string outputDirectory; // of the accepted solution
    std::string lastAttemptDirectory;
    std::string inputSignature;
    std::string outputKey; // begins the names of the task's files in the project folders
    std::string outputVersion;
    TemporaryPathHandle outputDirectoryHandle; // keep the folders until a save has filed them
    TemporaryPathHandle lastAttemptDirectoryHandle;
    std::vector<std::string> qualityIssues;
    Baseline result; // `enabled` holds without one, too: whether it will take part

    bool operator==(const BaselineTask&) const = default;
};

inline bool HasCurrentResult(const BaselineTask& task)
{
    return task.hasResult && task.current;
}

/// The task's result is one of the network's baselines.
inline bool IsInNetwork(const BaselineTask& task)
{
    return HasCurrentResult(task) && !IsTrajectorySolution(task.result);
}

/// A task that the user removed: rebuilding the list doesn't bring it back.
struct DeletedBaselineTask {
    std::string fromFile;
    std::string toFile;
    double startGps = 0;
    double endGps = 0;

    bool operator==(const DeletedBaselineTask&) const = default;
};

/// The outcome of one run of a task.
struct [[nodiscard]] BaselineProcessingResult {
    bool success = false;
    bool canceled = false;
    bool hasPointCoordinate = false; // a record point was positioned
    double pointLatitude = 0;
    double pointLongitude = 0;
    double pointHeight = 0;
    std::string taskId;
    std::string message;
    std::string configuration;
    std::string directoryPath;
    std::string inputSignature; // taken before the run
    Baseline solution;
    TemporaryPathHandle directory; // keeps directoryPath, locked
};

/// The verdict on one baseline by itself, without repeated baselines and loops.
struct BaselineQualityAssessment {
    std::string status; // "合格", "不合格", "待检核" or "待重算"
    std::string message;
    bool qualified = false;
    bool failed = false;
};

} // namespace JqDomain::Gnss
