#pragma once

#include <functional>
#include <string>
#include <vector>

namespace JqDomain {

/// x, y and z are geocentric on CGCS2000, here and below.
struct RinexControlPoint {
    std::string name;
    std::string latitudeText; // as read
    std::string longitudeText;
    double latitude = 0;
    double longitude = 0;
    double ellipsoidalHeight = 0;
    double x = 0, y = 0, z = 0;
};

struct RinexObservationInfo {
    std::string path;
    std::string markerName;
    double x = 0, y = 0, z = 0;
    std::string latitudeText;
    std::string longitudeText;
    double latitude = 0;
    double longitude = 0;
    double ellipsoidalHeight = 0;
    double antennaHeight = 0;
    std::string firstObservationTime;
    std::string lastObservationTime;
};

struct [[nodiscard]] RinexHeaderReadResult {
    bool success = false;
    RinexObservationInfo observation;
    std::string message;
};

struct [[nodiscard]] ControlPointReadResult {
    bool success = false;
    std::vector<RinexControlPoint> points;
    std::vector<std::string> messages;
    std::string message;
};

struct [[nodiscard]] ObservationReadResult {
    bool success = false;
    std::vector<RinexObservationInfo> observations;
    std::vector<std::string> messages; // one for each file that was not read
    std::string message;
};

struct PositionUpdateItem {
    std::string sourcePath;
    std::string markerName;
    double latitude = 0;
    double longitude = 0;
    double ellipsoidalHeight = 0;
    double antennaHeight = 0;
    bool addAntennaHeight = false;
};

struct PositionUpdateRequest {
    std::string outputDirectory;
    std::vector<PositionUpdateItem> items;
};

struct [[nodiscard]] PositionWriteResult {
    bool success = false;
    std::string outputPath;
    std::vector<std::string> messages;
    std::string message;
};

struct RinexCopy {
    std::string sourcePath;
    std::string path;
};

struct [[nodiscard]] PositionUpdateResult {
    bool success = false;
    bool canceled = false; // the copies made until then stay
    int modifiedCount = 0;
    int failedCount = 0;
    std::vector<RinexCopy> copies;
    std::vector<std::string> messages;
    std::string message;
};

struct BaseStationDistributionRequest {
    std::string baseObservationPath;
    std::string l2Directory;
    bool renameRelatedFiles = false;
    bool replaceOtherTimes = false;
};

struct [[nodiscard]] BaseStationDistributionResult {
    bool success = false;
    bool canceled = false;
    int distributedCount = 0;
    int renameCount = 0;
    std::vector<std::string> otherTimes; // base files left in their places: see the request
    std::vector<std::string> messages;
    std::string message;
};

/// `total` is 0 while it is not known. May be empty.
using FileCountCallback = std::function<void(int done, int total)>;

} // namespace JqDomain
