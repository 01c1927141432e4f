#pragma once

#include "gnss/Project.h"

#include <QJsonObject>

namespace JqIO::Gnss {

/// The "drone" member of the processing document.
QJsonObject DroneFlightsToJson(const JqDomain::Gnss::Project& project);

/// Appends the flights of a "drone" member; throws for a photo with malformed coordinates.
void ReadDroneFlights(const QJsonObject& drone, JqDomain::Gnss::Project& project);

} // namespace JqIO::Gnss
