#pragma once

#include "gnss/ObservationRecords.h"
#include "gnss/observations/FileCursor.h"

/// In a stop-and-go survey an HCN file has point records between its frames: for each occupation
/// a start with the point's name, the antenna height, and an end.
namespace JqIO::Gnss {

inline constexpr std::string_view HcnPointRecordMarker = "\x01\x0B\xF4";

/// The whole record at the cursor; throws when it is cut or fails its checksum.
std::string ReadHcnPointRecord(FileCursor& file);

/// Turns the records into occupations and warnings of a file whose header and period are read.
/// Throws when they don't pair up or lie outside the period.
void AddHcnOccupations(const std::vector<std::string>& pointRecords,
                       JqDomain::Gnss::ObservationFile& record);

} // namespace JqIO::Gnss
