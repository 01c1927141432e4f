#pragma once

#include "gnss/Project.h"

#include <QJsonObject>

namespace JqIO::Gnss {

QJsonObject BaselineTaskToJson(const JqDomain::Gnss::BaselineTask& task);
QJsonObject DeletedTaskToJson(const JqDomain::Gnss::DeletedBaselineTask& task);

/// Appends the tasks of a "tasks" member, or throws. One that was queued or running opens as
/// cancelled. Where "adjustmentManual" is missing, `project.history` decides.
void ReadBaselineTasks(const QJsonValue& tasks, JqDomain::Gnss::Project& project);

/// Appends the records of a "deletedTasks" member, or throws.
void ReadDeletedTasks(const QJsonValue& deletedTasks, JqDomain::Gnss::Project& project);

} // namespace JqIO::Gnss
