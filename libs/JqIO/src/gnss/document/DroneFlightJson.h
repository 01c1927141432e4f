#pragma once

#include "gnss/Project.h"
#include "gnss/document/JsonText.h"

#include <QJsonObject>

namespace JqIO::Gnss {

/// Writes the "drone" member of the processing document.
void WriteDroneFlights(const JsonTextWriter& drone, const JqDomain::Gnss::Project& project);

/// Appends the flights of a "drone" member; throws for a photo with malformed coordinates.
void ReadDroneFlights(const QJsonObject& drone, JqDomain::Gnss::Project& project);

} // namespace JqIO::Gnss
