#pragma once

#include <map>
#include <string>
#include <vector>

namespace JqDomain::Gnss {

/// The engine options of a new project. "ppk-engine" and "static-frequency" are accepted too,
/// but have no default.
std::map<std::string, std::string> DefaultProcessingOptions();

/// How baselines are solved: for a whole project, or for one task.
struct ProcessingSettings {
    std::string engine = "demo5 b34L";
    std::string templateVersion = "static-1";
    std::map<std::string, std::string> options = DefaultProcessingOptions();
    double interval = 0; // seconds; 0: every 10 s, or as observed if that is longer
    double startGps = 0; // GPS-scale seconds since 1970; 0: no limit
    double endGps = 0;
    int traceLevel = 0;
    bool automaticSatelliteScreening = true;
    std::string receiverAntennaFile;
    std::string satelliteAntennaFile;
    std::vector<std::string> preciseFiles;

    bool operator==(const ProcessingSettings&) const = default;
};

} // namespace JqDomain::Gnss
