#include "flightlayers/FlightLayerAnalysisWorkflow.h"

namespace DeVozWorkflow {

using namespace JqDomain;

TerraProjectDiscoveryResult
FlightLayerAnalysisWorkflow::DiscoverProject(const std::string& folder,
                                             FlightLayerProgressCallback progress,
                                             JqShared::CancelCallback canceled) const
{
    return m_service->DiscoverProject(folder, std::move(progress), std::move(canceled));
}

FlightLayerAnalysisResult
FlightLayerAnalysisWorkflow::Analyze(const FlightLayerAnalysisRequest& request,
                                     FlightLayerProgressCallback progress,
                                     JqShared::CancelCallback canceled) const
{
    return m_service->Analyze(request, std::move(progress), std::move(canceled));
}

FlightLayerProfileExtractionResult FlightLayerAnalysisWorkflow::ExtractProfile(
    const FlightLayerAnalysisResult& analysis, const FlightLayerProfileSelection& selection,
    FlightLayerProgressCallback progress, JqShared::CancelCallback canceled) const
{
    return m_service->ExtractProfile(analysis, selection, std::move(progress), std::move(canceled));
}

FlightLayerReportResult
FlightLayerAnalysisWorkflow::ExportReport(const FlightLayerAnalysisResult& analysis,
                                          const std::string& path) const
{
    return m_service->ExportReport(analysis, path);
}

} // namespace DeVozWorkflow
