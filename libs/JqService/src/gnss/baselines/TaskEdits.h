#pragma once

#include "gnss/Project.h"

// Each edit returns the reason why it was refused, and then the project is as it was, or an empty
// text.
namespace JqService::Gnss {

/// A list that differs from the task's outdates its result.
[[nodiscard]] std::string
SetTaskObservationSelections(JqDomain::Gnss::Project& project, const std::string& taskId,
                             const std::vector<JqDomain::Gnss::ObservationSelection>& selections);

/// One operation of ApplySatelliteEdit on a task.
[[nodiscard]] std::string EditTaskSatellites(JqDomain::Gnss::Project& project,
                                             const std::string& taskId,
                                             const std::string& satellite,
                                             const std::string& operation, double start,
                                             double end);

/// Renames a record point of a kinematic file, or with index 0 such a file that has none, in all
/// that refers to it. Task ids change; results stay current.
[[nodiscard]] std::string RenameRecordPoint(JqDomain::Gnss::Project& project,
                                            const std::string& fileId, int recordIndex,
                                            const std::string& newName);

/// A file's whole record enters the signatures of all its tasks. After an edit of one record point,
/// this keeps the results of the others current.
void RenewSignatures(JqDomain::Gnss::Project& project, const std::string& fileId);

} // namespace JqService::Gnss
