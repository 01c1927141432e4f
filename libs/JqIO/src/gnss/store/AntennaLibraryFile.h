#pragma once

#include "gnss/AntennaRecords.h"

#include <QJsonObject>

#include <string>
#include <vector>

// The user's list of antenna models, "antennas.json". Failures are thrown; nothing is ever partly
// loaded or saved.
namespace JqIO::Gnss {

/// Beside the running program.
std::string AntennaLibraryPath();

/// Changes whenever the file does: its SHA-256, or "missing".
std::string AntennaLibraryVersion(const std::string& path);

/// A missing file is an empty library. An entry of "antennas.json" without band offsets takes
/// those of its twin in "antennas.defaults.json", if that file lies beside it.
std::vector<JqDomain::Gnss::AntennaModel> ReadAntennaFile(const std::string& path);
void SaveAntennaFile(const std::string& path,
                     const std::vector<JqDomain::Gnss::AntennaModel>& models);

/// The full form, which the antenna snapshots of observation files carry.
QJsonObject AntennaToJson(const JqDomain::Gnss::AntennaModel& model);
JqDomain::Gnss::AntennaModel AntennaFromJson(const QJsonObject& object);

/// The short form of the library file. Reading derives the id from manufacturer and model.
QJsonObject AntennaLibraryEntryToJson(const JqDomain::Gnss::AntennaModel& model);
JqDomain::Gnss::AntennaModel AntennaLibraryEntryFromJson(const QJsonObject& entry);

double RequireFiniteNumber(const QJsonValue& value);

} // namespace JqIO::Gnss
