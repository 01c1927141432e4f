#pragma once

#include "drone/DjiFlightRecords.h"

#include <QString>

#include <span>

namespace JqIO {

/// KML 2.2 with one document for each flight: its route, and its photos as points that start
/// hidden. Heights are absolute.
QString BuildFlightPhotoKmlDocument(std::span<const JqDomain::DjiMrkReadResult> flights);

} // namespace JqIO
