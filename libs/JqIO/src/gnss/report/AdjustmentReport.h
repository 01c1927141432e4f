#pragma once

#include "gnss/ConversionRecords.h"
#include "gnss/Project.h"
#include "jobs/Progress.h"

namespace JqIO::Gnss {

/// The adjustment report: one HTML page in UTF-8 that needs no other file. Of the valid results it
/// shows the last free, the last weighted or rigid and the last two-dimensional one, and these only
/// together with a free network of the same revision. Null results and `planes` are passed over.
/// Throws once it is canceled.
std::string
AdjustmentReportHtml(const JqDomain::Gnss::Project& project,
                     const JqDomain::Gnss::ObservationQuality& quality,
                     const std::vector<const JqDomain::Gnss::AdjustmentResult*>& results,
                     const JqDomain::Gnss::ProjectionPlaneResult* planes,
                     const JqShared::CancelCallback& cancel = {});

} // namespace JqIO::Gnss
