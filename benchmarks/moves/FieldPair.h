#pragma once

#include "baseline/BroadcastRecords.h"
#include "simulator/SimulatedSky.h"

StationInfo_t StationAt(const GnssSimulator::Site& mark);

/// Two receivers that really stood somewhere, with the phases and ranges of GPS L1 and L2.
struct FieldPair {
    FieldPair(const std::string& basePath, const std::string& roverPath,
              const std::string& navigationPath);

    /// The rover's epochs had it been elsewhere: `path` tells where, by seconds since its first.
    std::vector<EpochObs_t>
    RoverOn(const std::function<GnssSimulator::NorthEastUp(double elapsed)>& path) const;

    std::vector<EpochObs_t> base, rover;
    GnssSimulator::Site baseMark, roverMark; // their vector is good to some millimetres
    Gorvath::BroadcastRecords navigation;
};
