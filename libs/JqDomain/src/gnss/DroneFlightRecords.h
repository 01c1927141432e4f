#pragma once

#include "gnss/GnssValues.h"

#include <string>
#include <vector>

namespace JqDomain::Gnss {

struct DronePhoto {
    std::string key; // of the exposure record in the MRK file
    std::string path;
    std::string message;
    double gps = 0; // exposure time, GPS-scale seconds since 1970
    int status = 0; // 1 fixed, 2 float, 0 otherwise
    bool valid = false;
    bool hasPose = false;
    double yaw = 0;
    double pitch = 0;
    double roll = 0;
    bool hasSourceCoordinate = false;
    Triple sourceGeodetic{};
    Triple sourceCartesian{};
    Triple coordinate{}; // north, east and height on the project's target plane

    bool operator==(const DronePhoto&) const = default;
};

/// One flight: its exposures, and the task whose trajectory positions them.
struct DroneFlight {
    std::string mrkPath;
    std::string photoDirectory;
    std::string taskId;
    std::string message;
    std::string signature; // of the inputs of the last photo computation
    std::vector<DronePhoto> photos;
    bool autoMatchAfterProcessing = false;

    bool operator==(const DroneFlight&) const = default;
};

} // namespace JqDomain::Gnss
