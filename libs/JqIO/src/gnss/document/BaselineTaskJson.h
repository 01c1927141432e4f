#pragma once

#include "gnss/Project.h"
#include "gnss/document/JsonText.h"

#include <QJsonObject>

namespace JqIO::Gnss {

void WriteBaselineTask(const JsonTextWriter& member, const JqDomain::Gnss::BaselineTask& task);
void WriteDeletedTask(const JsonTextWriter& member,
                      const JqDomain::Gnss::DeletedBaselineTask& task);

// Throw for what could be written, but not read again.
void CheckBaselineTask(const JqDomain::Gnss::BaselineTask& task);
void CheckDeletedTask(const JqDomain::Gnss::DeletedBaselineTask& task);

/// Appends the tasks of a "tasks" member, or throws. One that was queued or running opens as
/// cancelled. Where "adjustmentManual" is missing, `project.history` decides.
void ReadBaselineTasks(const QJsonValue& tasks, JqDomain::Gnss::Project& project);

/// Appends the records of a "deletedTasks" member, or throws.
void ReadDeletedTasks(const QJsonValue& deletedTasks, JqDomain::Gnss::Project& project);

} // namespace JqIO::Gnss
