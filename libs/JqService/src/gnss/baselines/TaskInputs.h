#pragma once

#include "gnss/Project.h"

#include <QJsonObject>
#include <QString>

namespace JqService::Gnss {

enum class TaskKind { Static, Kinematic, RecordPoint };

/// What one run of a task works on. Points into the project.
struct TaskInputs {
    const JqDomain::Gnss::Project& project;
    const JqDomain::Gnss::BaselineTask& task;
    const JqDomain::Gnss::ProcessingSettings& settings;
    TaskKind kind = TaskKind::Static;
    JqDomain::Gnss::ObservationFile base; // as the worker is to see them
    JqDomain::Gnss::ObservationFile rover;
    std::string baseCoordinateSource; // empty for a static task
    std::vector<std::string> navigationAssets;
    double startGps = 0; // the task's window within the period of the settings
    double endGps = 0;
};

/// Throws the user's message when the task can't be processed as it stands.
TaskInputs CollectTaskInputs(const JqDomain::Gnss::Project& project, const std::string& taskId);

/// The worker's request. The attachments that it names are written into `folder`.
QJsonObject PrepareTaskRequest(const TaskInputs& inputs, const QString& folder,
                               const std::string& inputSignature);

/// For "ppkOccupations": the record points that one run solves together with the task's own.
QJsonArray BatchOccupations(const TaskInputs& inputs);

} // namespace JqService::Gnss
