// Baseline tasks: their settings, and their results.
#include "ErrorText.h"
#include "gnss/BaselineBatch.h"
#include "gnss/GnssProjectController.h"
#include "gnss/GpsTime.h"
#include "gnss/RecordPointPositions.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/PpkTrajectories.h"
#include "gnss/baselines/ProcessingSettingsCheck.h"
#include "gnss/baselines/SolutionAcceptance.h"
#include "gnss/baselines/StationCoordinate.h"
#include "gnss/baselines/TaskEdits.h"
#include "gnss/baselines/TaskSignatures.h"
#include "gnss/flights/DroneFlights.h"
#include "gnss/import/ProcessingAttachments.h"
#include "text/Utf8.h"

#include <unordered_map>

namespace JqWorkflow {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;
using namespace JqService::Gnss;

namespace {

std::unordered_map<std::string, BaselineTask*> TasksById(Project& project)
{
    std::unordered_map<std::string, BaselineTask*> tasks;
    for (BaselineTask& task : project.tasks)
        tasks.emplace(task.id, &task);
    return tasks;
}

std::set<std::string> RequireTaskIds(Project& project, const std::vector<std::string>& ids)
{
    Require(!ids.empty(), "未选择可设置的基线任务");
    std::set<std::string> unique(ids.begin(), ids.end());
    const auto tasks = TasksById(project);
    for (const std::string& id : unique)
        Require(tasks.contains(id), "基线任务不存在：" + id);
    return unique;
}

/// Without ids, to the project and all tasks. True when anything would now be solved differently.
bool AssignSettings(Project& project, const ProcessingSettings& settings,
                    const std::set<std::string>& ids)
{
    const bool all = ids.empty();
    const std::string signature = ProcessingSettingsSignature(settings);
    const auto differ = [&](const ProcessingSettings& old) {
        return ProcessingSettingsSignature(old) != signature;
    };
    const bool projectDiffers = differ(project.processingSettings);
    bool changed = all && projectDiffers;
    for (BaselineTask& task : project.tasks) {
        if (!all && !ids.contains(task.id))
            continue;
        if (task.hasOwnSettings ? differ(task.processingSettings) : projectDiffers) {
            MarkTaskOutdated(task);
            changed = true;
        }
        task.processingSettings = settings;
        task.hasOwnSettings = !all;
    }
    if (all)
        project.processingSettings = settings;
    return changed;
}

void NoteAttempt(BaselineTask& task, const BaselineProcessingResult& result)
{
    task.state = TaskStateText(result);
    task.message = result.message;
    if (!result.directoryPath.empty()) {
        task.lastAttemptDirectory = result.directoryPath;
        task.lastAttemptDirectoryHandle = result.directory;
    }
}

/// True when the adjustment would read something else than before.
bool TakeSolution(BaselineTask& task, const BaselineProcessingResult& result)
{
    const auto observed = [](const Baseline& baseline) {
        return std::tie(baseline.delta, baseline.covariance, baseline.observationStart,
                        baseline.observationEnd);
    };
    const bool changed =
        !HasCurrentResult(task) || observed(task.result) != observed(result.solution);
    task.outputKey.clear(); // of the solution that was saved before
    task.outputVersion.clear();
    task.outputDirectory = result.directoryPath;
    task.outputDirectoryHandle = result.directory;
    const bool takesPart = task.result.enabled; // a choice for the task, not for one solution
    task.result = result.solution;
    task.result.enabled = takesPart;
    task.hasResult = task.current = true;
    task.configuration = result.configuration;
    task.inputSignature = result.inputSignature;
    return changed;
}

bool TakeResults(Project& project, const std::vector<BaselineProcessingResult>& results)
{
    const auto tasks = TasksById(project);
    const std::vector<ApproximateStation> stations = project.approximateStations;
    bool changed = false;
    for (const BaselineProcessingResult& result : results) {
        const auto found = tasks.find(result.taskId);
        if (found == tasks.end())
            continue;
        BaselineTask& task = *found->second;
        NoteAttempt(task, result);
        if (result.success) {
            changed |= TakeSolution(task, result);
            TakePointPosition(project, task.to, result);
        }
    }
    return changed || project.approximateStations != stations; // several bases may give a point
}

bool BringsTrajectory(const BaselineProcessingResult& result)
{
    return result.success && !result.canceled && IsTrajectorySolution(result.solution);
}

void MatchWaitingFlights(Project& project)
{
    std::vector<std::string> paths;
    for (const DroneFlight& flight : project.droneFlights) {
        if (flight.autoMatchAfterProcessing)
            paths.push_back(flight.mrkPath);
    }
    AddDroneFlights(project, paths, true);
}

} // namespace

std::string GnssProjectController::SaveProcessingSettings(const Ids& taskIds,
                                                          const ProcessingSettings& settings,
                                                          bool allTasks)
{
    return Edit([&](ProjectRecord& project) {
        RequireNoError(ValidateProcessingSettings(settings));
        const auto ids = allTasks ? std::set<std::string>() : RequireTaskIds(project, taskIds);
        RequireNoError(CacheProcessingAttachments(project, settings));
        const bool changed = AssignSettings(project, settings, ids);
        return Change{allTasks ? "保存全部基线处理设置" : "保存指定基线处理设置",
                      changed ? Reach::Inputs : Reach::Nothing};
    });
}

std::string GnssProjectController::SetTaskProcessingEnabled(const std::string& taskId, bool enabled)
{
    return Edit([&](ProjectRecord& project) -> std::optional<Change> {
        BaselineTask* task = FindBaselineTask(project, taskId);
        if (!task || task->processingEnabled == enabled)
            return {};
        task->processingEnabled = enabled;
        return Change{"修改基线处理开关", Reach::Nothing, Saving::Later};
    });
}

std::string GnssProjectController::EditSatellitePeriods(const std::string& taskId,
                                                        const std::string& satellite,
                                                        const std::string& action, double start,
                                                        double end)
{
    return Edit([&](ProjectRecord& project) {
        RequireNoError(EditTaskSatellites(project, taskId, satellite, action, start, end));
        return Change{"编辑基线卫星观测时段", Reach::Inputs, Saving::Later};
    });
}

std::string
GnssProjectController::SetObservationSelections(const std::string& taskId,
                                                const std::vector<ObservationSelection>& selections)
{
    return Edit([&](ProjectRecord& project) {
        RequireNoError(SetTaskObservationSelections(project, taskId, selections));
        return Change{"修改基线卫星及观测时段", Reach::Inputs, Saving::Later};
    });
}

bool GnssProjectController::AcceptBatchResults(const std::vector<BaselineProcessingResult>& results,
                                               std::uint64_t revision)
{
    // Failures alone aren't worth an unsaved change.
    const bool hasSolution = std::ranges::any_of(results, &BaselineProcessingResult::success);
    const EditStep take = [&](ProjectRecord& project) {
        const bool changed = TakeResults(project, results);
        if (std::ranges::any_of(results, BringsTrajectory))
            MatchWaitingFlights(project);
        return Change{"基线批处理结束，成功结果及参与基线已更新",
                      changed ? Reach::Inputs : Reach::Nothing,
                      hasSolution ? Saving::Later : Saving::Now};
    };
    return hasSolution ? KeepAtRevision(revision, take) : EditAtRevision(revision, take);
}

BaselineQualityAssessment GnssProjectController::BaselineQuality(const Baseline& baseline) const
{
    return AssessBaselineQuality(m_project, baseline);
}

BaselineQualityAssessment GnssProjectController::BaselineQuality(const BaselineTask& task) const
{
    return AssessTaskQuality(m_project, task);
}

ObservationFile GnssProjectController::PpkBaseObservation(const std::string& fileId,
                                                          std::string* sourceText) const
{
    if (const ObservationFile* file = FindObservationFile(m_project, fileId))
        return ResolveStationCoordinate(m_project, *file, sourceText);
    if (sourceText)
        sourceText->clear();
    return {};
}

std::vector<PpkTrajectory> GnssProjectController::LoadPpkTrajectories() const
{
    return JqService::Gnss::LoadPpkTrajectories(m_project);
}

} // namespace JqWorkflow
