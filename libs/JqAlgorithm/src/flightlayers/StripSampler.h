#pragma once

#include "flightlayers/AnalysisBudget.h"
#include "flightlayers/LocalPlanes.h"
#include "pointcloud/PointCloudPackageRecords.h"
#include "trajectory/TrackMotion.h"

#include <set>

namespace JqAlgorithm {

/// Takes a sortie's points one by one, checks some for faults of the recording, and gives each to
/// its strip. Counts and preview points go into `run`, whose strips must be known.
class StripSampler {
public:
    struct Input {
        const std::vector<Track>& segments;
        std::uint64_t pointCount = 0;
        std::uint64_t maxPreviewPoints = 0;
    };

    StripSampler(const Input& input, JqDomain::FlightLayerAnalysisResult& run);

    void Add(const JqDomain::PointCloudPackagePoint& point);

    SamplingLimits limits;
    std::vector<FlightLayerSample> samples;

private:
    void CheckRecording(const JqDomain::PointCloudPackagePoint& point);

    const Input m_input;
    JqDomain::FlightLayerAnalysisResult& m_run;
    std::uint64_t m_checkStride;
    std::uint64_t m_previewStride;
    std::uint64_t m_next = 0;
    std::set<std::tuple<double, double, double, double, int>> m_checked;
};

} // namespace JqAlgorithm
