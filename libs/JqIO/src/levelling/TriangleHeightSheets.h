#pragma once

#include "levelling/TriangleHeightRecords.h"
#include "tables/Worksheet.h"

#include <QStringList>

#include <span>

namespace JqIO {

/// The station book: four rows for each target. Returns the number of rows below the captions.
int WriteStationSheet(Worksheet& target, std::span<const JqDomain::StationBookRow> stations);

/// The lines of a handbook table under their captions, every cell as plain text.
void WriteObservationSheet(Worksheet& sheet, const QStringList& lines);

} // namespace JqIO
