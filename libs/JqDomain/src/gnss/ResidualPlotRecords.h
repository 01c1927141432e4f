#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace JqDomain::Gnss {

/// A stretch in which one frequency of a satellite was observed without a gap.
struct ResidualArc {
    double startGps = 0;
    double endGps = 0;
    int frequency = 0; // 1 to 4
    bool automaticExcluded = false;
    std::string signal;
    std::string reason;
};

struct ResidualSatellite {
    std::string satellite;
    std::string reason;
    bool automaticExcluded = false;
    std::vector<ResidualArc> arcs;
};

/// One double-difference residual. A plot holds millions, so satellites are indexes into its
/// `names`. A placeholder has no reference, and its band, direction, stage and sigma are 0.
struct ResidualSample {
    double time = 0; // GPS-scale seconds
    double residual = 0;
    double sigma = 0;
    std::uint16_t satellite = 0;
    std::uint16_t reference = 0;
    std::uint8_t band = 0;      // 1 to 4
    std::uint8_t direction = 0; // 0 forward pass, 1 backward pass
    std::uint8_t stage = 0;     // 1 float solution, 2 fixed candidate
    bool excluded = false;
};

/// What the residual page draws for one baseline task.
struct BaselineResidualPlot {
    bool loaded = false;
    bool hasResiduals = false;
    bool isTrajectory = false; // its solution has no residuals
    std::string message;
    std::string taskId;
    std::string frequencyMode;
    double startGps = 0;
    double endGps = 0;
    double interval = 10; // seconds
    std::vector<ResidualSatellite> satellites;
    std::vector<ResidualSample> residuals; // sorted by time
    std::vector<std::string> names;        // index 0 stands for no satellite

    const std::string& SatelliteOf(const ResidualSample& s) const { return names[s.satellite]; }
    const std::string& ReferenceOf(const ResidualSample& s) const { return names[s.reference]; }
};

} // namespace JqDomain::Gnss
