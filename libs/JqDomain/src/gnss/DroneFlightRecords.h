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

/// How far a photo computation has come.
struct DronePhotoProgress {
    enum Level { Information = 0, Warning = 1, Error = 2 };

    int flightCount = 0;
    int processedFlights = 0;
    int completedFlights = 0;
    int skippedFlights = 0;
    int failedFlights = 0;
    int exposureCount = 0;
    int processedExposures = 0;
    int positionedPhotos = 0;
    int fixedPhotos = 0;
    int floatPhotos = 0;
    int failedPhotos = 0;
    int currentFlightExposures = 0;
    int currentFlightProcessed = 0;
    std::string currentFlight; // its MRK path
    std::string phase;
    std::string message; // empty when there is nothing to log
    int level = Information;
};

/// Whether a project's photos can be computed, viewed and exported.
struct DronePhotoFlags {
    bool trajectoryAvailable = false;
    bool hasPhotoResults = false;
    bool photoResultsCurrent = false;

    bool operator==(const DronePhotoFlags&) const = default;
};

} // namespace JqDomain::Gnss
