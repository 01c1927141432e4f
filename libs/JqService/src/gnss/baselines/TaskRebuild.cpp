#include "gnss/baselines/TaskRebuild.h"

#include "Errors.h"
#include "gnss/AntennaHeights.h"
#include "gnss/GpsTime.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/TaskPairing.h"
#include "gnss/baselines/TaskSignatures.h"
#include "gnss/import/CacheAssets.h"
#include "gnss/observations/ObservationFileReader.h"
#include "gnss/store/ProjectCaches.h"

namespace JqService::Gnss {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;

namespace {

ObservationFile KinematicFileOf(const ObservationFile& point, bool keepStoredFiles)
{
    ObservationFile parent = point;
    if (!keepStoredFiles) // when the source is gone or damaged, the stored record serves
        (void)JqShared::Attempt(
            nullptr, [&] { return JqIO::Gnss::ReadObservationFile(point.path, parent); });
    parent.id = point.id.substr(0, point.id.rfind("-point-"));
    parent.path = point.path;
    parent.cacheId = point.cacheId;
    parent.navigation = point.navigation;
    parent.fingerprint = point.fingerprint;
    parent.recordPoint = false;
    parent.recordIndex = 0;
    parent.mode = ObservationMode::Kinematic;
    parent.occupations.clear();
    return parent;
}

void AppendOccupation(ObservationFile& parent, const ObservationFile& point)
{
    parent.occupations.push_back({.station = point.station,
                                  .measurementMethod = point.measurementMethod,
                                  .antennaHeightReference = point.antennaHeightReference,
                                  .antennaSnapshot = point.antennaSnapshot,
                                  .startGps = point.startGps,
                                  .endGps = point.endGps,
                                  .measuredHeight = point.measuredHeight,
                                  .hasAntennaDelta = point.hasAntennaDelta,
                                  .hasMeasuredHeight = point.hasMeasuredHeight,
                                  .hasPosition = point.hasPosition,
                                  .antennaDelta = point.antennaDelta,
                                  .position = point.position});
    parent.startGps = std::min(parent.startGps, point.startGps);
    parent.endGps = std::max(parent.endGps, point.endGps);
    parent.startUtc = GpsSecondsToUtcText(parent.startGps);
    parent.endUtc = GpsSecondsToUtcText(parent.endGps);
}

void FoldRecordPointFiles(Project& project, bool keepStoredFiles)
{
    std::vector<ObservationFile> files;
    std::map<std::string, std::pair<std::string, int>> places; // old id -> file, record index
    for (const ObservationFile& file : project.files) {
        if (!file.recordPoint) {
            files.push_back(file);
            continue;
        }
        auto parent = std::ranges::find_if(files, [&](const ObservationFile& other) {
            return !other.occupations.empty() && other.path == file.path;
        });
        if (parent == files.end())
            parent = files.insert(parent, KinematicFileOf(file, keepStoredFiles));
        AppendOccupation(*parent, file);
        places[file.id] = {parent->id, int(parent->occupations.size())};
    }
    for (BaselineTask& task : project.tasks) {
        if (const auto place = places.find(task.toFile); place != places.end()) {
            std::tie(task.toFile, task.recordIndex) = place->second;
            MarkTaskOutdated(task);
        }
    }
    for (DeletedBaselineTask& task : project.deletedTasks) {
        if (const auto place = places.find(task.toFile); place != places.end())
            task.toFile = place->second.first;
    }
    project.files = std::move(files);
}

bool HasCache(const Project& project, const ObservationFile& file)
{
    return !file.cacheId.empty() && JqShared::Attempt(nullptr, [&] {
        JqIO::Gnss::ResolveObservationCache(project, file.cacheId);
    });
}

void RefreshCacheStatus(Project& project, ObservationFile& file)
{
    if (HasDamagedCache(file))
        return; // as opening has found: what was solved from it stays
    if (HasCache(project, file)) {
        file.status = file.importWarnings.empty() ? "已缓存" : "已缓存；有导入提示";
        return;
    }
    file.status = "工程内部缓存缺失";
    for (BaselineTask& task : project.tasks) {
        if (task.fromFile == file.id || task.toFile == file.id)
            MarkTaskOutdated(task);
    }
}

bool InvalidateChanged(Project& project, const std::function<bool(const BaselineTask&)>& isWatched)
{
    ObservationSignatureCache cache;
    bool changed = false;
    for (BaselineTask& task : project.tasks) {
        if (task.current && isWatched(task) &&
            TaskInputSignature(project, task, cache) != task.inputSignature) {
            MarkTaskOutdated(task);
            changed = true;
        }
    }
    return changed;
}

} // namespace

SharedObservationQuality RebuildBaselineTasks(Project& project, bool keepStoredFiles,
                                              const SharedObservationQuality& previous)
{
    if (std::ranges::any_of(project.files, &ObservationFile::recordPoint))
        FoldRecordPointFiles(project, keepStoredFiles);
    PairBaselineTasks(project);
    EvaluateAdjustmentParticipation(project);
    return UpdateTaskQualityIssues(project, previous);
}

SharedObservationQuality RefreshTasksOnOpen(Project& project, bool keepStoredFiles)
{
    for (ObservationFile& file : project.files) {
        ConfirmHcnPointRecordMethods(file);
        RefreshCacheStatus(project, file);
    }
    InvalidateChangedTasks(project);
    return RebuildBaselineTasks(project, keepStoredFiles);
}

void InvalidateChangedKinematicTasks(Project& project)
{
    std::set<std::string_view> kinematicFiles;
    for (const ObservationFile& file : project.files) {
        if (IsKinematicObservation(file))
            kinematicFiles.insert(file.id);
    }
    InvalidateChanged(project, [&](const BaselineTask& task) {
        return task.recordIndex >= 1 || kinematicFiles.contains(task.toFile);
    });
}

bool InvalidateChangedTasks(Project& project)
{
    return InvalidateChanged(project, [](const BaselineTask&) { return true; });
}

} // namespace JqService::Gnss
