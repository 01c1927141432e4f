#pragma once

#include "gnss/ComparisonRecords.h"
#include "gnss/Project.h"

// The coordinates that a client may build on: current, absolute and on the target plane. Stations
// are the adjusted and the PPK points; with `ppk` only the latter, with their antenna heights.
namespace JqIO::Gnss {

bool HasExportableCoordinates(const JqDomain::Gnss::Project& project,
                              const std::vector<JqDomain::Gnss::CoordinateRow>& rows, bool ppk);

/// The record points that still have to be solved, or solved again, and so aren't exported.
std::vector<std::string>
FindLeftOutRecordPoints(const JqDomain::Gnss::Project& project,
                        const std::vector<JqDomain::Gnss::CoordinateRow>& rows, bool ppk);

/// Empty when no row qualifies. Both heights of a row stay blank when they aren't usable.
std::string BuildCoordinateCsv(const JqDomain::Gnss::Project& project,
                               const std::vector<JqDomain::Gnss::CoordinateRow>& rows, bool ppk);

} // namespace JqIO::Gnss
