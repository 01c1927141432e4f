#include "flightlayers/FlightLayerAnalysisService.h"

namespace DeVozService {

using namespace JqDomain;

TerraProjectDiscoveryResult
FlightLayerAnalysisService::DiscoverProject(const std::string& folder,
                                            FlightLayerProgressCallback progress,
                                            JqShared::CancelCallback canceled) const
{
    return m_processor->DiscoverProject(folder, std::move(progress), std::move(canceled));
}

FlightLayerAnalysisResult
FlightLayerAnalysisService::Analyze(const FlightLayerAnalysisRequest& request,
                                    FlightLayerProgressCallback progress,
                                    JqShared::CancelCallback canceled) const
{
    return m_processor->Analyze(request, std::move(progress), std::move(canceled));
}

FlightLayerProfileExtractionResult FlightLayerAnalysisService::ExtractProfile(
    const FlightLayerAnalysisResult& analysis, const FlightLayerProfileSelection& selection,
    FlightLayerProgressCallback progress, JqShared::CancelCallback canceled) const
{
    return m_processor->ExtractProfile(analysis, selection, std::move(progress),
                                       std::move(canceled));
}

FlightLayerReportResult
FlightLayerAnalysisService::ExportReport(const FlightLayerAnalysisResult& analysis,
                                         const std::string& path) const
{
    return m_processor->ExportReport(analysis, path);
}

} // namespace DeVozService
