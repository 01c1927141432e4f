#pragma once

#include "gnss/AdjustmentRecords.h"
#include "gnss/Project.h"

// The report's chapters on what was given, as HTML.
namespace JqIO::Gnss {

/// The project's name, or a stand-in; plain text.
std::string ReportedProjectName(const JqDomain::Gnss::Project& project);

/// The project's counts, and the picture of `result` unless that is null.
std::string OverviewSection(const JqDomain::Gnss::Project& project,
                            const JqDomain::Gnss::AdjustmentResult* result);

/// The target system, and the control points that constrain the network.
std::string CoordinateSystemSection(const JqDomain::Gnss::Project& project);

} // namespace JqIO::Gnss
