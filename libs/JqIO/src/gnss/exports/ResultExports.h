#pragma once

#include "gnss/ConversionRecords.h"
#include "gnss/Project.h"

// Results as files for the user; docs/formats/gnss-network-files.md has the formats. Each writer
// returns its error, empty on success, and never throws. A failure leaves no part of the export
// behind.
namespace JqIO::Gnss {

[[nodiscard]] std::string ExportComparisonCsv(const std::string& path,
                                              const JqDomain::Gnss::ResultComparison& comparison);

[[nodiscard]] std::string
ExportParameterConversion(const std::string& path,
                          const JqDomain::Gnss::FreeNetworkConversionResult& result);

/// Four files, into a folder that is new or empty.
[[nodiscard]] std::string
ExportOnePointOneDirection(const std::string& folder, const JqDomain::Gnss::Project& project,
                           const JqDomain::Gnss::ProjectionPlaneResult& result);

/// The worked example of a triangle. It overwrites no file.
[[nodiscard]] std::string WriteExampleData(const std::string& folder);

} // namespace JqIO::Gnss
