#pragma once

#include "drone/DjiFlightRecords.h"
#include "gnss/Project.h"

#include <QFileInfoList>

#include <functional>
#include <string>
#include <vector>

// A flight ties an MRK file of exposures to its photo folder, and to the kinematic task whose
// trajectory positions them. Nothing here fails: what is wrong stands in the flight's message.
namespace JqService::Gnss {

/// Adds the flights that the project lacks, and matches all the named ones with their tasks.
/// `autoMatch` marks them to be matched again after processing; the mark is never taken away.
void AddDroneFlights(JqDomain::Gnss::Project& project, const std::vector<std::string>& mrkPaths,
                     bool autoMatch);

/// Chooses the task that covers all exposures, or else the most; rover files that are named like
/// the flight go first. A task that the flight has already is kept while it covers any.
void MatchFlightTrajectory(const JqDomain::Gnss::Project& project,
                           JqDomain::Gnss::DroneFlight& flight,
                           const JqDomain::DjiMrkReadResult& mrk);

/// GPS-scale seconds since 1970.
using ExposureTimes = std::vector<double>;
ExposureTimes ExposureTimesOf(const std::vector<JqDomain::DjiMrkExposure>& exposures);

/// The flight's task, then others of the same rover file as long as they cover exposures that those
/// before don't: a base may begin late, or write a file each hour.
std::vector<const JqDomain::Gnss::BaselineTask*>
FindFlightTasks(const JqDomain::Gnss::Project& project, const std::string& taskId,
                ExposureTimes times,
                const std::function<bool(const JqDomain::Gnss::BaselineTask&)>& canUse);

JqDomain::DjiMrkReadResult ReadFlightMrk(const JqDomain::Gnss::DroneFlight& flight);

/// The JPEG and TIFF files directly in the flight's photo folder, by name.
QFileInfoList ListFlightPhotos(const JqDomain::Gnss::DroneFlight& flight);

} // namespace JqService::Gnss
