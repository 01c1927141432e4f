#pragma once

#include "drone/DjiFlightRecords.h"
#include "gnss/Project.h"

#include <QFileInfoList>

#include <string>
#include <vector>

// A flight ties an MRK file of exposures to its photo folder, and to the kinematic task whose
// trajectory positions them. Nothing here fails: what is wrong stands in the flight's message.
namespace JqService::Gnss {

/// Adds the flights that the project lacks, and matches all the named ones with their tasks.
/// `autoMatch` marks them to be matched again after processing; the mark is never taken away.
void AddDroneFlights(JqDomain::Gnss::Project& project, const std::vector<std::string>& mrkPaths,
                     bool autoMatch);

/// Chooses among the tasks that cover all exposures, preferring rover files that are named like
/// the flight. A task that the flight has already is kept while it is among them.
void MatchFlightTrajectory(const JqDomain::Gnss::Project& project,
                           JqDomain::Gnss::DroneFlight& flight,
                           const JqDomain::DjiMrkReadResult& mrk);

JqDomain::DjiMrkReadResult ReadFlightMrk(const JqDomain::Gnss::DroneFlight& flight);

/// The JPEG and TIFF files directly in the flight's photo folder, by name.
QFileInfoList ListFlightPhotos(const JqDomain::Gnss::DroneFlight& flight);

} // namespace JqService::Gnss
