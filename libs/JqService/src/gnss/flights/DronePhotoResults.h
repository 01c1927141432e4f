#pragma once

#include "gnss/Project.h"

#include <QStringList>

#include <string>

// The computed photos of a project, as a table and as a file.
namespace JqService::Gnss {

QStringList DronePhotoTableHeaders();

/// The two columns that hold decimal degrees, for a window to show in its own way.
inline constexpr int DronePhotoLatitudeColumn = 3;
inline constexpr int DronePhotoLongitudeColumn = 4;

/// One text for each header; empty where the photo has no such value.
QStringList DronePhotoTableRow(const JqDomain::Gnss::DroneFlight& flight,
                               const JqDomain::Gnss::DronePhoto& photo);

/// Why there is nothing to export, or an empty text. Ask before the user chooses a file.
inline constexpr char StaleDronePhotosText[] = "存在过期照片成果，请先重新计算";
inline constexpr char NoDronePhotosText[] = "暂无照片成果，请先计算";
[[nodiscard]] std::string CheckDronePhotoExport(const JqDomain::Gnss::Project& project);

/// Beside the project file, named after today.
std::string SuggestedDronePhotoExportPath(const JqDomain::Gnss::Project& project);

/// One line for each stored photo: path, east, north, height, yaw, pitch, roll, horizontal and
/// vertical accuracy, solution code. Returns the error, or an empty text; an older file stays
/// whole.
[[nodiscard]] std::string WriteDronePhotoPositions(const JqDomain::Gnss::Project& project,
                                                   const std::string& path);

} // namespace JqService::Gnss
