#pragma once

#include "flightlayers/FlightLayerProfileRecords.h"
#include "flightlayers/FlightLayerRecords.h"
#include "jobs/Progress.h"

namespace DeVozIO {

using ResourceProbe = std::function<JqShared::SystemResourceSnapshot()>;

class IFlightLayerAnalysisProcessor {
public:
    virtual ~IFlightLayerAnalysisProcessor() = default;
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

/// Diagnoses the layering of a LiDAR sortie. It changes no cloud and throws nothing; the callbacks
/// may be empty and run on the calling thread.
class FlightLayerAnalysisProcessor final : public IFlightLayerAnalysisProcessor {
public:
    /// The probe tells how much memory there is; without one, the system is asked.
    explicit FlightLayerAnalysisProcessor(ResourceProbe probe = {});

    /// The sorties of a folder tree, with the LAS tiles under each.
    JqDomain::TerraProjectDiscoveryResult
    DiscoverProject(const std::string& folder, JqDomain::FlightLayerProgressCallback progress = {},
                    JqShared::CancelCallback canceled = {}) const override;

    /// Without the folder's package it builds one for the sortie, which stays for later runs.
    JqDomain::FlightLayerAnalysisResult
    Analyze(const JqDomain::FlightLayerAnalysisRequest& request,
            JqDomain::FlightLayerProgressCallback progress = {},
            JqShared::CancelCallback canceled = {}) const override;

    /// Every point of the band, from the package or, when that can't be read, from the tiles.
    JqDomain::FlightLayerProfileExtractionResult
    ExtractProfile(const JqDomain::FlightLayerAnalysisResult& analysis,
                   const JqDomain::FlightLayerProfileSelection& selection,
                   JqDomain::FlightLayerProgressCallback progress = {},
                   JqShared::CancelCallback canceled = {}) const override;

    JqDomain::FlightLayerReportResult
    ExportReport(const JqDomain::FlightLayerAnalysisResult& analysis,
                 const std::string& path) const override;

private:
    ResourceProbe m_probe;
};

} // namespace DeVozIO
