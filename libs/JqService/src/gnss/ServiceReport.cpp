// The adjustment report. A file of its own, so that only its users link the painting code.
#include "gnss/GnssAdjustmentService.h"
#include "gnss/report/AdjustmentReport.h"

namespace JqService {

std::string GnssAdjustmentService::ReportHtml(const Project& project,
                                              const JqDomain::Gnss::ObservationQuality& quality,
                                              const std::vector<const AdjustmentResult*>& results,
                                              const JqDomain::Gnss::ProjectionPlaneResult* planes,
                                              const JqShared::CancelCallback& cancel)
{
    return JqIO::Gnss::AdjustmentReportHtml(project, quality, results, planes, cancel);
}

} // namespace JqService
