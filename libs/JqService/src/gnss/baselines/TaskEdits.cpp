#include "gnss/baselines/TaskEdits.h"

#include "gnss/ObservationSelectionCheck.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/SatelliteEdits.h"
#include "gnss/baselines/TaskPairing.h"
#include "gnss/baselines/TaskSignatures.h"
#include "text/Utf8.h"

#include <QRegularExpression>

namespace JqService::Gnss {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;

namespace {

template <class Record>
bool AnyNamed(const std::vector<Record>& records, std::string Record::*member,
              const std::string& name)
{
    return std::ranges::find(records, name, member) != records.end();
}

bool IsStationName(const Project& project, const std::string& name)
{
    return std::ranges::any_of(project.files, [&](const ObservationFile& file) {
        return file.station == name ||
               AnyNamed(file.occupations, &ObservationOccupation::station, name);
    });
}

bool IsPointName(const Project& project, const std::string& name)
{
    return IsStationName(project, name) ||
           AnyNamed(project.approximateStations, &ApproximateStation::id, name) ||
           AnyNamed(project.controls, &ControlPoint::id, name) ||
           AnyNamed(project.importedBaselines, &Baseline::from, name) ||
           AnyNamed(project.importedBaselines, &Baseline::to, name) ||
           (project.hasReference && project.referencePoint == name);
}

void RenameKnownPoints(Project& project, const std::string& oldName, const std::string& name)
{
    const auto rename = [&](std::string& id) {
        if (id == oldName)
            id = name;
    };
    for (ApproximateStation& station : project.approximateStations)
        rename(station.id);
    for (ControlPoint& control : project.controls)
        rename(control.id);
    rename(project.referencePoint);
}

/// A flight names its trajectory by the task's id, which holds the point's name.
void RelinkFlights(Project& project, const Project& before)
{
    for (DroneFlight& flight : project.droneFlights) {
        const BaselineTask* old = FindBaselineTask(before, flight.taskId);
        if (!old)
            continue;
        for (const BaselineTask& task : project.tasks) {
            if (task.fromFile == old->fromFile && task.toFile == old->toFile &&
                task.recordIndex == old->recordIndex)
                flight.taskId = task.id;
        }
    }
}

} // namespace

void RenewSignatures(Project& project, const std::string& fileId)
{
    ObservationSignatureCache cache;
    for (BaselineTask& task : project.tasks) {
        if (task.current && (task.fromFile == fileId || task.toFile == fileId))
            task.inputSignature = TaskInputSignature(project, task, cache);
    }
}

std::string SetTaskObservationSelections(Project& project, const std::string& taskId,
                                         const std::vector<ObservationSelection>& selections)
{
    if (std::string fault = ValidateObservationSelections(selections); !fault.empty())
        return fault;
    BaselineTask* task = FindBaselineTask(project, taskId);
    if (!task)
        return "基线任务不存在";
    for (const ObservationSelection& selection : selections) {
        for (const auto& [start, end] : selection.excluded) {
            if (start < task->startGps || end > task->endGps)
                return "人工观测时段超出本条基线范围";
        }
    }
    if (selections != task->observationSelections) {
        task->observationSelections = selections;
        MarkTaskOutdated(*task);
    }
    return {};
}

std::string EditTaskSatellites(Project& project, const std::string& taskId,
                               const std::string& satellite, const std::string& operation,
                               double start, double end)
{
    const BaselineTask* task = FindBaselineTask(project, taskId);
    if (!task)
        return "基线任务不存在";
    auto selections = task->observationSelections;
    const std::string fault = ApplySatelliteEdit(selections, satellite, operation, start, end,
                                                 task->startGps, task->endGps);
    return fault.empty() ? SetTaskObservationSelections(project, taskId, selections) : fault;
}

std::string RenameRecordPoint(Project& project, const std::string& fileId, int recordIndex,
                              const std::string& newName)
{
    static const QRegularExpression forbidden(R"([\x00-\x1f/\\:*?"<>|])");
    const std::string name = ToQString(newName).trimmed().toStdString();
    if (name.empty())
        return "点名不能为空";
    if (ToQString(name).contains(forbidden))
        return "点名不能包含控制字符或路径特殊字符";

    Project edited = project;
    const auto file = std::ranges::find(edited.files, fileId, &ObservationFile::id);
    if (file == edited.files.end() || file->mode != ObservationMode::Kinematic)
        return "请选择动态观测站点";
    const int points = int(file->occupations.size());
    if (recordIndex < std::min(points, 1) || recordIndex > points)
        return "记录点不存在";
    std::string& station = points == 0 ? file->station : file->occupations[recordIndex - 1].station;
    if (station == name)
        return {};
    if (IsPointName(edited, name))
        return "点名已存在，请使用不同点名";

    const std::string oldName = std::exchange(station, name);
    if (!IsStationName(edited, oldName))
        RenameKnownPoints(edited, oldName, name);
    // Tasks that have the new name already stay current in the rebuild.
    for (BaselineTask& task : edited.tasks) {
        if (task.toFile == fileId && task.recordIndex == recordIndex)
            task.to = name;
    }
    PairBaselineTasks(edited);
    RenewSignatures(edited, fileId);
    RelinkFlights(edited, project);
    project = std::move(edited);
    return {};
}

} // namespace JqService::Gnss
