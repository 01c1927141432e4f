#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace JqDomain {

namespace DjiPosQuality {
inline constexpr std::int32_t Fixed = 1;
inline constexpr std::int32_t Float = 2;
inline constexpr std::int32_t Pseudorange = 3;
inline constexpr std::int32_t Single = -1; ///< or invalid
} // namespace DjiPosQuality

/// The antenna's position at one moment of a post-processed trajectory.
struct DjiPosEpoch {
    double time = 0; ///< GPS seconds since 2000-01-01 00:00:00
    double latitude = 0;
    double longitude = 0;
    double ellipsoidHeight = 0;
    std::int32_t quality = DjiPosQuality::Single;
};

enum class DjiPosTimeSystem : std::uint8_t { Gps = 0, Utc = 1 };

/// A POS file. It was read when `message` is empty; otherwise there are no epochs.
struct [[nodiscard]] DjiPosReadResult {
    std::string path{};
    std::string pointName{};
    DjiPosTimeSystem timeSystem = DjiPosTimeSystem::Gps; ///< as written in the file
    std::vector<DjiPosEpoch> epochs{};                   ///< ascending in time
    std::string message{};
};

/// How good a photo's position is. The default stands for a photo without one.
struct PpkSolutionClass {
    std::string rtk = "WJ"; ///< "GD" fixed, "FD" float, "DD" single point
    std::int32_t code = -1; ///< 1 fixed, 0 float
    double vs = 5.0;        ///< nominal horizontal accuracy
    double vh = 10.0;       ///< nominal vertical accuracy
    bool qualified = false;
};

struct DjiPhotoResultRow {
    PpkSolutionClass solution{};
    std::string photoPath{};
    double x = 0; ///< latitude, or north with T47 parameters
    double y = 0; ///< longitude, or east
    double z = 0;
    double yaw = 0;
    double pitch = 0;
    double roll = 0;
};

/// A sortie is one flight: an MRK file, the photos in its folder tree and one POS file.
struct DjiPhotoCoordinateRequest {
    std::vector<std::string> posFiles{};
    std::vector<std::string> mrkFiles{};
    std::string t47Path{}; ///< empty: the rows hold latitude and longitude
    bool readGimbalAngles = true;
};

/// What a run tells while it works. The calls come from the run's threads, one at a time.
struct DjiPhotoRunListener {
    std::function<void(const std::string& text, bool isError)> postLog = [](auto&&...) {};
    std::function<void(int current, int total)> postProgress = [](auto&&...) {};
    std::function<void(const std::string& text)> postStatus = [](auto&&...) {};
    /// Before the first row: whether the rows hold latitude and longitude, and whether their
    /// heights are still the ellipsoidal ones.
    std::function<void(bool geodetic, bool ellipsoidal)> showHeaders = [](auto&&...) {};
    std::function<void(std::vector<DjiPhotoResultRow> rows)> appendResultRows = [](auto&&...) {};
};

struct DjiPhotoCounts {
    std::int32_t fixCount = 0;
    std::int32_t floatCount = 0;
    std::int32_t singleCount = 0;

    /// A few float solutions are usual in any flight.
    bool NeedsAttention() const { return singleCount > 0 || floatCount > 5; }
};

/// `success` means that the run went through all sorties; `message` then sums it up, and
/// otherwise says why it ended.
struct [[nodiscard]] DjiPhotoCoordinateResult {
    bool success = false;
    bool canceled = false;
    DjiPhotoCounts counts{}; ///< photos without a position count as single
    bool hasDoubts = false;  ///< besides the counts: photos without a place or in a wrong one
    std::string message{};
};

} // namespace JqDomain
