// The adjustment report. A file of its own, so that only its users link the painting code.
#include "gnss/GnssProjectController.h"

namespace JqWorkflow {

std::string GnssProjectController::ReportHtml(const CancelCallback& cancel) const
{
    return JqService::GnssAdjustmentService::ReportHtml(
        m_project, *m_processingQuality, ReportedResults(), CurrentPlaneResult(), cancel);
}

std::string GnssProjectController::ExportReport(const std::string& path) const
{
    if (ReportedResults().empty())
        return "没有当前有效的平差报告";
    return JqService::GnssAdjustmentService::WriteText(path, ReportHtml());
}

} // namespace JqWorkflow
