#pragma once

#include "flightlayers/FlightLayerAnalysisService.h"

#include <memory>

namespace DeVozWorkflow {

/// One run of the layering analysis; FlightLayerAnalysisProcessor says what each operation does.
class FlightLayerAnalysisWorkflow {
public:
    JqDomain::TerraProjectDiscoveryResult
    DiscoverProject(const std::string& folder, JqDomain::FlightLayerProgressCallback progress = {},
                    JqShared::CancelCallback canceled = {}) const;
    JqDomain::FlightLayerAnalysisResult Analyze(const JqDomain::FlightLayerAnalysisRequest& request,
                                                JqDomain::FlightLayerProgressCallback progress = {},
                                                JqShared::CancelCallback canceled = {}) const;
    JqDomain::FlightLayerProfileExtractionResult
    ExtractProfile(const JqDomain::FlightLayerAnalysisResult& analysis,
                   const JqDomain::FlightLayerProfileSelection& selection,
                   JqDomain::FlightLayerProgressCallback progress = {},
                   JqShared::CancelCallback canceled = {}) const;
    JqDomain::FlightLayerReportResult
    ExportReport(const JqDomain::FlightLayerAnalysisResult& analysis,
                 const std::string& path) const;

private:
    std::unique_ptr<DeVozService::IFlightLayerAnalysisService> m_service =
        std::make_unique<DeVozService::FlightLayerAnalysisService>();
};

} // namespace DeVozWorkflow
