#pragma once

#include "flightlayers/FlightLayerRecords.h"

// A sortie may have billions of points and an office computer little memory.
namespace JqAlgorithm {

JqDomain::FlightLayerAnalysisBudget
ComputeAnalysisBudget(const JqShared::SystemResourceSnapshot& resources, std::uint64_t totalPoints,
                      unsigned pointRecordLength);

/// How far the sampling has been lowered. It never rises again.
struct SamplingLimits {
    bool previewStopped = false;
    bool halved = false;
    bool stopped = false;

    /// Throws when it must stop with too few samples.
    void FollowMemory(const JqShared::SystemResourceSnapshot& now,
                      const JqDomain::FlightLayerAnalysisResult& run, std::uint64_t samples);
    unsigned StepsTaken() const { return previewStopped + halved + stopped; }
};

} // namespace JqAlgorithm
