#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

namespace JqDomain::Gnss {

struct AntennaOffset {
    double east = 0;
    double north = 0;
    double up = 0;

    bool operator==(const AntennaOffset&) const = default;
};

/// Phase-centre offset of one frequency, and its variation over the zenith angle.
struct AntennaFrequencyCorrection {
    double east = 0;
    double north = 0;
    double up = 0;
    double zenithStart = 0;
    double zenithStep = 0;
    std::vector<double> noazi; // one value for each node of the zenith grid

    bool operator==(const AntennaFrequencyCorrection&) const = default;
};

/// The height geometry of an antenna model. ARP is the antenna reference point.
struct AntennaModel {
    std::string id;
    std::string name;
    std::string receiverAlias;
    std::string source;
    std::string antex;
    std::string manufacturer;
    std::optional<double> bottomToPhaseCenter; // H0
    std::optional<double> bottomToArp;
    std::optional<double> slantToArp;
    std::optional<double> slantRadius;
    std::map<std::string, AntennaFrequencyCorrection> frequencies; // by ANTEX code: "G01"
    std::map<std::string, AntennaOffset> bottomFrequencyOffsets;   // none, or "L1" and "L2"

    bool operator==(const AntennaModel&) const = default;
};

} // namespace JqDomain::Gnss
