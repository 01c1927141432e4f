#pragma once

#include "gnss/AntennaHeights.h"
#include "gnss/Project.h"

#include <optional>

// What the user may change in one observation file's record. Each throws the user's message.
namespace JqWorkflow {

/// `edited`, but for what only a reader may set: record points and their periods and positions.
JqDomain::Gnss::ObservationFile WithEditedProperties(const JqDomain::Gnss::ObservationFile& stored,
                                                     JqDomain::Gnss::ObservationFile edited);

/// Gives one of the project's files another source, which must have the same content.
void RelocateObservation(JqDomain::Gnss::Project& project, JqDomain::Gnss::ObservationFile& file,
                         const std::string& path);

/// Record points exist only in a kinematic file, so theirs keeps its mode.
void ChangeObservationMode(JqDomain::Gnss::ObservationFile& file, const std::string& mode);

/// What has no value is taken from the file, and its model from the library at need.
void ChangeAntennaHeight(JqDomain::Gnss::ObservationFile& file,
                         std::optional<JqDomain::Gnss::AntennaModel> model,
                         std::optional<JqService::Gnss::AntennaHeightMethod> method,
                         std::optional<double> height);

/// The point keeps its measuring method. `recordIndex` counts from 1.
void ChangeRecordPointHeight(JqDomain::Gnss::ObservationFile& file, int recordIndex, double height);

} // namespace JqWorkflow
