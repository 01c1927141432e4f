// Observation files, their record points, and the stations' positions.
#include "ErrorText.h"
#include "gnss/AntennaAssignment.h"
#include "gnss/GnssProjectController.h"
#include "gnss/ObservationEdits.h"
#include "gnss/ProjectUpkeep.h"
#include "gnss/RecordPointPositions.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/StationCoordinate.h"
#include "gnss/baselines/TaskEdits.h"
#include "gnss/baselines/TaskPairing.h"
#include "gnss/import/ImportedObservations.h"
#include "gnss/quality/CoordinateListings.h"

#include <cmath>

namespace JqWorkflow {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;
using namespace JqService::Gnss;

namespace {

using Names = std::set<std::string>;

constexpr char ImportText[] = "导入观测数据并生成基线任务";
constexpr char MissingSelectedFileText[] = "选中的观测文件不存在";

ObservationFile& RequireFile(Project& project, const std::string& id, const char* missingText)
{
    const auto file = std::ranges::find(project.files, id, &ObservationFile::id);
    Require(file != project.files.end(), missingText);
    return *file;
}

bool IsObservationMode(const std::string& mode)
{
    return mode == ObservationMode::Static || mode == ObservationMode::Kinematic;
}

void RequireHeight(double height)
{
    Require(std::isfinite(height) && height >= 0, "量高必须为非负有限数值");
}

/// Among several files, an error has to say which one it is about.
void EditOneOfMany(ObservationFile& file, const std::function<void()>& edit)
{
    if (std::string error; !JqShared::Attempt(&error, edit))
        ThrowRuntimeError(file.name + "：" + error);
}

/// Two receivers can't stand on one point at a time.
void RequireFreeStation(const Project& project, const ObservationFile& file)
{
    for (const ObservationFile& other : project.files) {
        if (other.id != file.id && other.station == file.station && other.startGps < file.endGps &&
            file.startGps < other.endGps)
            ThrowRuntimeError("点号 " + file.station + " 已用于同时段的观测文件 " + other.name);
    }
}

Names ObservedNames(const Project& project)
{
    Names names;
    for (const ObservationFile& file : project.files) {
        names.insert(file.station);
        for (const ObservationOccupation& point : file.occupations)
            names.insert(point.station);
    }
    return names;
}

/// A position that the user gave the station goes along, unless another file still stands there.
void RenameTypedStation(Project& project, const std::string& from, const std::string& to)
{
    auto& stations = project.approximateStations;
    const auto typed = [&](const std::string& name) {
        return std::ranges::find_if(stations, [&](const ApproximateStation& station) {
            return station.id == name && station.source == TypedStationSource;
        });
    };
    if (const auto moved = typed(from); moved != stations.end() && typed(to) == stations.end() &&
                                        !ObservedNames(project).contains(from))
        moved->id = to;
}

void DropUnusedSources(Project& project)
{
    Names used;
    for (const ObservationFile& file : project.files)
        used.insert(file.navigation.begin(), file.navigation.end());
    std::erase_if(project.navigationFiles, [&](const auto& path) { return !used.contains(path); });

    for (const ObservationFile& file : project.files)
        used.insert(file.path);
    const auto keepAttachments = [&](const ProcessingSettings& settings) {
        used.insert({settings.receiverAntennaFile, settings.satelliteAntennaFile});
        used.insert(settings.preciseFiles.begin(), settings.preciseFiles.end());
    };
    keepAttachments(project.processingSettings);
    for (const BaselineTask& task : project.tasks) {
        if (task.hasOwnSettings)
            keepAttachments(task.processingSettings);
    }
    std::erase_if(project.cachedFiles,
                  [&](const auto& entry) { return !used.contains(entry.first); });
}

/// The solved positions of points that were observed before, and that nothing names any more.
void DropOrphanedPpkStations(Project& project, const Names& observedBefore)
{
    Names used = ObservedNames(project); // which include the ends of all tasks
    for (const Baseline& baseline : project.importedBaselines)
        used.insert({baseline.from, baseline.to});
    for (const ControlPoint& control : project.controls)
        used.insert(control.id);
    std::erase_if(project.approximateStations, [&](const ApproximateStation& station) {
        return IsPpkStationSource(station.source) && observedBefore.contains(station.id) &&
               !used.contains(station.id);
    });
}

/// The task with all that the user chose for it. An imported baseline may have taken its id, and a
/// save its solution's files.
BaselineTask ChoicesFor(const BaselineTask& task)
{
    return {.recordIndex = task.recordIndex,
            .fromFile = task.fromFile,
            .toFile = task.toFile,
            .from = task.from,
            .to = task.to,
            .solutionMode = task.solutionMode,
            .hasOwnSettings = task.hasOwnSettings,
            .processingSettings = task.processingSettings,
            .observationSelections = task.observationSelections,
            .startGps = task.startGps,
            .endGps = task.endGps,
            .processingEnabled = task.processingEnabled,
            .adjustmentManual = task.adjustmentManual,
            .result = {.enabled = task.result.enabled}};
}

} // namespace

std::string GnssProjectController::SaveImportedProject(ProjectRecord& project,
                                                       const JqIO::Gnss::SaveProgress& progress)
{
    return JqShared::ErrorTextOf([&] {
        ProjectRecord saved = project;
        RefreshRinexApproximateStations(saved);
        FollowRecordPointBaselines(saved);
        AddToHistory(saved, ImportText);
        if (!saved.projectFilePath.empty())
            RequireNoError(JqService::GnssAdjustmentService::SaveProject(project.projectFilePath,
                                                                         saved, progress));
        project = std::move(saved);
    });
}

bool GnssProjectController::ApplyObservationImport(ProjectRecord imported, std::uint64_t revision,
                                                   bool alreadySaved)
{
    return EditAtRevision(revision, [&](ProjectRecord& project) {
        project = std::move(imported);
        if (!alreadySaved)
            RefreshRinexApproximateStations(project);
        return Change{ImportText, Reach::Inputs, alreadySaved ? Saving::Done : Saving::Later};
    });
}

void GnssProjectController::FollowChangedFiles(ProjectRecord& project)
{
    std::set<std::string> changed;
    for (std::size_t i = 0; i < project.files.size(); ++i) { // the same files in the same order
        if (project.files[i] != m_project.files[i])
            changed.insert(project.files[i].id);
    }
    if (changed.empty())
        return;
    MarkTasksOfFilesOutdated(project, changed);
    std::ranges::copy(m_removedTasks, std::back_inserter(project.tasks));
    const std::vector<BaselineTask> known = project.tasks;
    PairBaselineTasks(project);
    const auto place = [](const BaselineTask& task) {
        return std::tie(task.fromFile, task.toFile, task.recordIndex);
    };
    std::set<std::tuple<std::string, std::string, int>> present;
    for (const BaselineTask& task : project.tasks)
        present.insert(place(task));
    m_removedTasks.clear();
    for (const BaselineTask& task : known) {
        if (!present.contains(place(task)))
            m_removedTasks.push_back(ChoicesFor(task));
    }
    RefreshRinexApproximateStations(project);
}

std::string GnssProjectController::DeleteObservations(const Ids& fileIds)
{
    return Edit([&](ProjectRecord& project) {
        std::erase_if(project.files,
                      [&](const auto& file) { return std::ranges::count(fileIds, file.id); });
        PairBaselineTasks(project);
        DropUnusedSources(project);
        DropOrphanedPpkStations(project, ObservedNames(m_project));
        RefreshRinexApproximateStations(project);
        return Change{"从工程及磁盘删除观测和关联数据"};
    });
}

std::string GnssProjectController::UpdateObservationFile(const ObservationFile& edited,
                                                         bool relocate)
{
    return Edit([&](ProjectRecord& project) {
        ObservationFile& file = RequireFile(project, edited.id, "观测文件不存在");
        const std::string storedPath = file.path;
        const std::string storedStation = file.station;
        file = WithEditedProperties(file, edited);
        if (file.station != storedStation) {
            RequireFreeStation(project, file);
            RenameTypedStation(project, storedStation, file.station);
        }
        if (relocate)
            RelocateObservation(project, file, std::exchange(file.path, storedPath));
        FollowChangedFiles(project);
        return Change{"修改观测文件工程属性"};
    });
}

std::string GnssProjectController::SetObservationMode(const Ids& fileIds, const std::string& mode)
{
    return Edit([&](ProjectRecord& project) {
        Require(!fileIds.empty() && IsObservationMode(mode), "请选择观测文件和有效类型");
        for (ObservationFile& file : project.files) {
            if (std::ranges::count(fileIds, file.id))
                EditOneOfMany(file, [&] { ChangeObservationMode(file, mode); });
        }
        FollowChangedFiles(project);
        return Change{"修改观测文件类型"};
    });
}

std::string GnssProjectController::SetObservationAntennaModel(const Ids& fileIds,
                                                              const AntennaModel& model)
{
    return Edit([&](ProjectRecord& project) {
        Require(!fileIds.empty(), "请选择观测文件");
        for (const std::string& id : fileIds)
            ApplyAntennaModelToObservation(RequireFile(project, id, MissingSelectedFileText),
                                           model);
        FollowChangedFiles(project);
        return Change{"批量设置观测天线类型"};
    });
}

std::string GnssProjectController::BatchUpdateObservations(
    const Ids& fileIds, const std::optional<std::string>& mode,
    const std::optional<AntennaModel>& model, std::optional<AntennaHeightMethod> method,
    std::optional<double> height)
{
    return Edit([&](ProjectRecord& project) {
        Require(!fileIds.empty(), "请选择观测文件");
        Require(!mode || IsObservationMode(*mode), "请选择有效的观测类型");
        Require(!method || *method <= AntennaHeightMethod::PhaseCenter, "请选择有效的量至");
        if (height)
            RequireHeight(*height);

        for (const std::string& id : fileIds) {
            ObservationFile& file = RequireFile(project, id, MissingSelectedFileText);
            EditOneOfMany(file, [&] {
                if (mode)
                    ChangeObservationMode(file, *mode);
                if (method || height)
                    ChangeAntennaHeight(file, model, method, height);
                else if (model)
                    ApplyAntennaModelToObservation(file, *model);
            });
        }
        FollowChangedFiles(project);
        return Change{"批量修改观测文件工程属性"};
    });
}

std::string GnssProjectController::RenameKinematicRecordPoint(const std::string& fileId,
                                                              int recordIndex,
                                                              const std::string& name)
{
    return Edit([&](ProjectRecord& project) {
        RequireNoError(RenameRecordPoint(project, fileId, recordIndex, name));
        RefreshRinexApproximateStations(project);
        return Change{"修改动态记录点点名"};
    });
}

std::string GnssProjectController::EditRecordPoint(const std::string& fileId, int recordIndex,
                                                   const std::string& name,
                                                   std::optional<double> height)
{
    if (!height)
        return RenameKinematicRecordPoint(fileId, recordIndex, name);
    return Edit([&](ProjectRecord& project) {
        RequireHeight(*height);
        RequireNoError(RenameRecordPoint(project, fileId, recordIndex, name));
        ObservationFile& file = RequireFile(project, fileId, "请选择单个记录点");
        const auto before = file.occupations;
        ChangeRecordPointHeight(file, recordIndex, *height);
        for (BaselineTask& task : project.tasks) {
            if (file.occupations != before &&
                (task.fromFile == fileId ||
                 (task.toFile == fileId && task.recordIndex == recordIndex)))
                MarkTaskOutdated(task);
        }
        PairBaselineTasks(project);
        RenewSignatures(project, fileId);
        RefreshRinexApproximateStations(project);
        return Change{"修改动态记录点点名和量高"};
    });
}

std::string GnssProjectController::SetStationGeodetic(const std::string& name, double latitude,
                                                      double longitude, double height)
{
    return Edit([&](ProjectRecord& project) {
        const Triple geodetic{latitude, longitude, height};
        Require(!name.empty() && IsNearEarthSurface(geodetic), "站点经纬度或大地高无效");
        ApproximateStationNamed(project, name) = {name, geodetic, TypedStationSource};
        return Change{"修改站点大地坐标：" + name};
    });
}

} // namespace JqWorkflow
