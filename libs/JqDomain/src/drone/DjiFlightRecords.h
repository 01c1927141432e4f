#pragma once

#include <cstdint>
#include <limits>
#include <string>
#include <vector>

namespace JqDomain {

/// One line of an MRK file: a camera exposure.
struct DjiMrkExposure {
    std::string serial{};  ///< the photo's number as text, upper-cased: "7" or "0007_LV"
    std::int32_t week = 0; ///< GPS week
    double secondsOfWeek = 0;
    double north = 0; ///< from the antenna to the camera
    double east = 0;
    double vertical = 0; ///< positive downwards
    double latitude = 0; ///< the position that the drone had in flight
    double longitude = 0;
    double ellipsoidHeight = 0;
};

/// `success` means at least one exposure, however many lines were invalid.
struct [[nodiscard]] DjiMrkReadResult {
    bool success = false;
    std::string mrkPath{};
    std::string flightName{}; ///< the name of the file's folder
    std::int32_t invalidLineCount = 0;
    std::vector<DjiMrkExposure> exposures{}; ///< in file order
    std::string message{};
};

/// The attitude of the camera as a photo records it, its place and its time.
struct DjiGimbalAngles {
    std::string cameraModel{};
    double yaw = 0;
    double pitch = 0;
    double roll = 0;
    bool valid = false; ///< all three angles were read
    /// As the drone knew it in flight, some metres off; not numbers when the photo doesn't say.
    double latitude = std::numeric_limits<double>::quiet_NaN();
    double longitude = std::numeric_limits<double>::quiet_NaN();
    /// On the drone's clock, whole seconds; not a number when the photo doesn't say.
    double takenAt = std::numeric_limits<double>::quiet_NaN();
};

struct DjiFlightPhotoKmlRequest {
    std::string photoDirectory{}; ///< its whole tree is searched for MRK files
    std::string kmlPath{};
};

struct [[nodiscard]] DjiFlightPhotoKmlResult {
    bool success = false;
    std::int32_t mrkFileCount = 0;
    std::int32_t flightCount = 0; ///< only on success
    std::int32_t photoCount = 0;
    std::int32_t failedMrkFileCount = 0; ///< files without one valid exposure
    std::int32_t invalidLineCount = 0;
    std::string kmlPath{}; ///< absolute; only on success
    std::string message{};
};

} // namespace JqDomain
