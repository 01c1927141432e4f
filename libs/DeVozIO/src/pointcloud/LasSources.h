#pragma once

#include "LasHeader.h"
#include "LasPointBlock.h"
#include "pointcloud/JlasFormat.h"
#include "pointcloud/PointCloudPackageRecords.h"

#include <QString>

#include <cmath>

// The LAS and LAZ files that packages, profiles and the store are made from.
namespace DeVozIO {

/// Trimmed, with "/" and without detours. Blanks alone give an empty text.
std::string CleanCloudPath(const std::string& path);
/// The same, made absolute.
std::string AbsoluteCloudPath(const std::string& path);
/// In any letter case; `suffix` has no dot.
bool HasSuffix(const std::string& path, const char* suffix);
bool IsLasPath(const std::string& path);
bool IsJlasPath(const std::string& path);

/// Names a file as it is now: the key is another one after a change.
std::string FileKey(const std::string& path);

/// Where the package of all clouds of a folder goes: "/a/Site" gives "/a/Site/Site.jlas".
QString FolderPackagePath(const QString& folder);

/// As the header states it; nothing but the points themselves is certain.
JqDomain::PointCloudBounds ExtentOf(const Las::Header& header);
/// A sentence for the user, or nothing when there are none.
std::string OutsideHeadersText(std::uint64_t pointCount);

inline constexpr char ProfileCanceledText[] = "点云断面查询已取消。";

struct PackageSourceScan {
    JqDomain::JlasSourceRecord record;
    Las::Header header;
};

/// Reads only the header. Throws.
PackageSourceScan ScanPackageSource(const std::string& path);

struct SourceMatch {
    std::vector<std::string> places; // of each source; empty when it is gone or has changed
    std::vector<std::string> others; // the files that are none of the sources, as they are now
};

/// By name, size and time, since a folder may be renamed or copied after it was packed.
SourceMatch MatchSources(const std::vector<JqDomain::JlasSourceRecord>& sources,
                         const std::vector<std::string>& files);

/// Hands over all points in file order, some 100,000 at a time and on the calling thread, while
/// other threads unpack what follows. Throws for a damaged file; `take` may throw to stop.
void StreamLasBlocks(const std::string& path,
                     const std::function<void(const Las::PointBlock&)>& take);

/// Hundredths of a degree, with halves away from zero.
inline std::int16_t PackedScanAngle(double degrees)
{
    return std::int16_t(std::lround(std::clamp(degrees * 100, -32768.0, 32767.0)));
}

inline JlasPointRecord RecordOf(const Las::PointBlock& block, std::size_t i,
                                std::size_t sourceIndex)
{
    const Las::PointFormat format = block.Layout().format;
    const Las::Rgb color = block.Color(i);
    return {
        .x = block.X(i),
        .y = block.Y(i),
        .z = block.Z(i),
        .gpsTime = block.GpsTime(i),
        .red = color[0],
        .green = color[1],
        .blue = color[2],
        .intensity = block.Intensity(i),
        .pointSourceId = block.PointSourceId(i),
        .scanAngle = PackedScanAngle(block.ScanAngleDegrees(i)),
        .sourceIndex = std::uint16_t(sourceIndex),
        .flags =
            std::uint16_t(format.HasGpsTime() * JlasGpsTimeFlag | format.HasColor() * JlasRgbFlag),
        .classification = std::uint8_t(block.Classification(i)),
        .returnNumber = std::uint8_t(block.ReturnNumber(i)),
        .numberOfReturns = std::uint8_t(block.NumberOfReturns(i)),
        .reserved = 0,
    };
}

inline bool IsFinite(const JlasPointRecord& point)
{
    return std::isfinite(point.x) && std::isfinite(point.y) && std::isfinite(point.z);
}

/// How many blocks of this size to work on at once: one a thread, within 256 MiB.
unsigned SlotsFor(std::uint64_t bytesPerBlock);

} // namespace DeVozIO
