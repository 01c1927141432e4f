#pragma once

#include "flightlayers/FlightLayerAnalysisProcessor.h"

#include <memory>

namespace DeVozService {

class IFlightLayerAnalysisService {
public:
    virtual ~IFlightLayerAnalysisService() = default;
    virtual JqDomain::TerraProjectDiscoveryResult
    DiscoverProject(const std::string& folder, JqDomain::FlightLayerProgressCallback progress,
                    JqShared::CancelCallback canceled) const = 0;
    virtual JqDomain::FlightLayerAnalysisResult
    Analyze(const JqDomain::FlightLayerAnalysisRequest& request,
            JqDomain::FlightLayerProgressCallback progress,
            JqShared::CancelCallback canceled) const = 0;
    virtual JqDomain::FlightLayerProfileExtractionResult
    ExtractProfile(const JqDomain::FlightLayerAnalysisResult& analysis,
                   const JqDomain::FlightLayerProfileSelection& selection,
                   JqDomain::FlightLayerProgressCallback progress,
                   JqShared::CancelCallback canceled) const = 0;
    virtual JqDomain::FlightLayerReportResult
    ExportReport(const JqDomain::FlightLayerAnalysisResult& analysis,
                 const std::string& path) const = 0;
};

/// The layering of a LiDAR sortie. The processor says what each operation does.
class FlightLayerAnalysisService final : public IFlightLayerAnalysisService {
public:
    JqDomain::TerraProjectDiscoveryResult
    DiscoverProject(const std::string& folder, JqDomain::FlightLayerProgressCallback progress,
                    JqShared::CancelCallback canceled) const override;
    JqDomain::FlightLayerAnalysisResult Analyze(const JqDomain::FlightLayerAnalysisRequest& request,
                                                JqDomain::FlightLayerProgressCallback progress,
                                                JqShared::CancelCallback canceled) const override;
    JqDomain::FlightLayerProfileExtractionResult
    ExtractProfile(const JqDomain::FlightLayerAnalysisResult& analysis,
                   const JqDomain::FlightLayerProfileSelection& selection,
                   JqDomain::FlightLayerProgressCallback progress,
                   JqShared::CancelCallback canceled) const override;
    JqDomain::FlightLayerReportResult
    ExportReport(const JqDomain::FlightLayerAnalysisResult& analysis,
                 const std::string& path) const override;

private:
    std::unique_ptr<DeVozIO::IFlightLayerAnalysisProcessor> m_processor =
        std::make_unique<DeVozIO::FlightLayerAnalysisProcessor>();
};

} // namespace DeVozService
