#pragma once

#include "gnss/Project.h"

#include <set>
#include <string>
#include <string_view>

// What all work on baseline tasks shares. Pointers that are returned point into the project.
namespace JqAlgorithm::Gnss {

/// Null when there is none. Both search linearly: a loop over many ids wants a NameIndex.
const JqDomain::Gnss::ObservationFile* FindObservationFile(const JqDomain::Gnss::Project& project,
                                                           std::string_view id);
const JqDomain::Gnss::BaselineTask* FindBaselineTask(const JqDomain::Gnss::Project& project,
                                                     std::string_view id);
JqDomain::Gnss::BaselineTask* FindBaselineTask(JqDomain::Gnss::Project& project,
                                               std::string_view id);

/// The file as seen from its occupation `recordIndex`, counted from 1: that point's name, period,
/// position and heights, and no occupations. A plain copy when there is no such occupation.
JqDomain::Gnss::ObservationFile
ObservationForRecordPoint(const JqDomain::Gnss::ObservationFile& file, int recordIndex);

/// "G01-K1_2405010807_记录3": the stations, the start minute in UTC, and the rover's record point
/// if it is one. Enters the id in `usedIds`; one that is there already gets "_2", "_3" and so on.
std::string MakeBaselineTaskId(const JqDomain::Gnss::ObservationFile& base,
                               const JqDomain::Gnss::ObservationFile& rover, double startGps,
                               std::set<std::string>& usedIds);

/// Solved by PPK, as a trajectory or as a record point. The rover may be null.
inline bool IsKinematicTask(const JqDomain::Gnss::BaselineTask& task,
                            const JqDomain::Gnss::ObservationFile* rover)
{
    return task.recordIndex > 0 || (rover && IsKinematicObservation(*rover));
}

/// For a task whose inputs have changed. Its result stays, but no longer counts.
void MarkTaskOutdated(JqDomain::Gnss::BaselineTask& task);

} // namespace JqAlgorithm::Gnss
