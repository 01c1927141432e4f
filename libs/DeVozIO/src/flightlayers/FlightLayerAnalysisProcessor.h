#pragma once

#include "app/SystemResources.h"
#include "flightlayers/FlightLayerProfileRecords.h"
#include "flightlayers/FlightLayerRecords.h"
#include "jobs/Progress.h"

namespace DeVozIO {

using ResourceProbe = std::function<JqShared::SystemResourceSnapshot()>;

/// Diagnoses the layering of a LiDAR sortie. It changes no cloud and throws nothing; the callbacks
/// may be empty and run on the calling thread.
class FlightLayerAnalysisProcessor {
public:
    /// The probe tells how much memory there is; without one, the system is asked.
    explicit FlightLayerAnalysisProcessor(
        ResourceProbe probe = [] { return JqShared::QuerySystemResourceSnapshot(); })
        : m_probe(std::move(probe))
    {
    }

    /// The sorties of a folder tree, with the LAS tiles under each.
    JqDomain::TerraProjectDiscoveryResult
    DiscoverProject(const std::string& folderPath,
                    JqDomain::FlightLayerProgressCallback progress = {},
                    JqShared::CancelCallback canceled = {}) const;

    /// Without the folder's package it builds one for the sortie, which stays for later runs.
    JqDomain::FlightLayerAnalysisResult Analyze(const JqDomain::FlightLayerAnalysisRequest& request,
                                                JqDomain::FlightLayerProgressCallback progress = {},
                                                JqShared::CancelCallback canceled = {}) const;

    /// Every point of the band, from the package or, when that can't be read, from the tiles.
    JqDomain::FlightLayerProfileExtractionResult
    ExtractProfile(const JqDomain::FlightLayerAnalysisResult& analysis,
                   const JqDomain::FlightLayerProfileSelection& selection,
                   JqDomain::FlightLayerProgressCallback progress = {},
                   JqShared::CancelCallback canceled = {}) const;

    JqDomain::FlightLayerReportResult
    ExportReport(const JqDomain::FlightLayerAnalysisResult& analysis,
                 const std::string& path) const;

private:
    ResourceProbe m_probe;
};

} // namespace DeVozIO
