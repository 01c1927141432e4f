// The adjustment report. A file of its own, so that only its users link the painting code.
#include "gnss/GnssProjectController.h"

namespace JqWorkflow {

std::string GnssProjectController::ReportHtml() const
{
    return JqService::GnssAdjustmentService::ReportHtml(m_project, *m_processingQuality,
                                                        ReportedResults(), CurrentPlaneResult());
}

} // namespace JqWorkflow
