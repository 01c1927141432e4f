#pragma once

#include "gnss/GnssValues.h"

#include <map>
#include <string>
#include <vector>

// Times named ...Gps are seconds since 1970-01-01 00:00:00 on the GPS time scale.
namespace JqDomain::Gnss {

/// The values of `ObservationFile::mode`, which the user reads as they are stored.
namespace ObservationMode {
inline constexpr char Static[] = "静态";
inline constexpr char Kinematic[] = "动态";
} // namespace ObservationMode

/// The `version` of an RTCM 3 recording.
inline constexpr char RtcmVersion[] = "RTCM3";

/// The `antennaHeightReference` of an offset that ends at the phase centre.
inline constexpr char PhaseCenterReference[] = "phase-center";

/// Among `importWarnings`: where the approximate position comes from, if not from the header.
inline constexpr char ComputedPositionNote[] = "近似坐标由本文件观测和内含星历单点定位推算";
inline constexpr char EditedPositionNote[] = "近似坐标由用户修改";

/// One stay on a point inside a kinematic file: a record point.
struct ObservationOccupation {
    std::string station;
    std::string measurementMethod;
    std::string antennaHeightReference;
    std::string antennaSnapshot;
    double startGps = 0;
    double endGps = 0;
    double measuredHeight = 0;
    bool hasAntennaDelta = false;
    bool hasMeasuredHeight = false;
    bool hasPosition = false;
    Triple antennaDelta{}; // east, north, up
    Triple position{};     // geocentric

    bool operator==(const ObservationOccupation&) const = default;
};

/// What a project knows of one receiver or RINEX file. The observations themselves lie in the
/// cache asset `cacheId`.
struct ObservationFile {
    bool recordPoint = false; // stands for one record point cut out of a file
    int recordIndex = 0;      // that point's number, from 1
    std::vector<ObservationOccupation> occupations;
    std::string id;
    std::string path;
    std::string name;
    std::string station;
    std::string mode = ObservationMode::Static;
    std::string version;
    std::string timeSystem;
    std::string startUtc;
    std::string endUtc;
    std::string antenna;
    std::string receiver;
    std::string receiverSerial;
    std::string measurementMethod;
    std::string originalHeader;
    std::string signalTypes;
    std::string fingerprint; // SHA-256 of the file, lower-case hexadecimal
    std::string status;
    std::vector<std::string> importWarnings;
    std::string cacheId;
    std::string antennaHeightReference;
    std::string antennaSnapshot;
    std::map<std::string, int> satelliteCounts;
    double startGps = 0; // 0: no epoch was found
    double endGps = 0;
    double interval = 0; // seconds
    double measuredHeight = 0;
    bool hasPosition = false;
    bool hasAntennaDelta = false;
    bool hasMeasuredHeight = false;
    Triple position{};                   // approximate, geocentric
    Triple antennaDelta{};               // east, north, up
    std::vector<std::string> navigation; // paths: keys of Project::cachedFiles

    bool operator==(const ObservationFile&) const = default;
};

/// Static, and not cut out of another file. Only such a file can be a base.
inline bool IsStaticObservation(const ObservationFile& file)
{
    return file.mode == ObservationMode::Static && !file.recordPoint;
}

/// A kinematic file, or a record point of one.
inline bool IsKinematicObservation(const ObservationFile& file)
{
    return file.mode == ObservationMode::Kinematic || file.recordPoint;
}

inline bool IsHcnFile(const ObservationFile& file)
{
    return file.version.starts_with("HCN ");
}

inline bool IsGnsFile(const ObservationFile& file)
{
    return file.version.starts_with("GNS ");
}

/// A receiver's own file, as opposed to RINEX and RTCM.
inline bool IsReceiverFile(const ObservationFile& file)
{
    return IsHcnFile(file) || IsGnsFile(file);
}

/// All that says how high the antenna stood. Each side is a file or a record point.
void CopyAntennaHeights(auto& target, const auto& source)
{
    target.hasMeasuredHeight = source.hasMeasuredHeight;
    target.measuredHeight = source.measuredHeight;
    target.measurementMethod = source.measurementMethod;
    target.hasAntennaDelta = source.hasAntennaDelta;
    target.antennaDelta = source.antennaDelta;
    target.antennaHeightReference = source.antennaHeightReference;
    target.antennaSnapshot = source.antennaSnapshot;
}

} // namespace JqDomain::Gnss
