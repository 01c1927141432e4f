#pragma once

#include "gnss/ConversionRecords.h"
#include "gnss/Project.h"

namespace JqIO::Gnss {

/// A heading and two HTML tables, of the planes and of the points, for the report and the export.
/// Empty unless the result is a valid one-point-one-direction solution.
std::string PlaneResultTable(const JqDomain::Gnss::Project& project,
                             const JqDomain::Gnss::ProjectionPlaneResult& result);

} // namespace JqIO::Gnss
