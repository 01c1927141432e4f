#pragma once

#include "MapExtent.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <limits>
#include <string>

// What all sources of points have in common. As in LAS files, x is east and y is north.
namespace JqDomain {

/// A point as every source hands it out. What the source lacks is 0.
struct PointCloudPackagePoint {
    double x = 0;
    double y = 0;
    double z = 0;
    double gpsTime = 0;
    std::uint16_t red = 0; // as in the file: 8 or 16 bits
    std::uint16_t green = 0;
    std::uint16_t blue = 0;
    std::uint16_t intensity = 0;
    std::uint16_t pointSourceId = 0;
    std::int16_t scanAngle = 0;    // hundredths of a degree
    std::uint16_t sourceIndex = 0; // the position of its file among the sources
    std::uint8_t classification = 0;
    std::uint8_t returnNumber = 0;
    std::uint8_t numberOfReturns = 0;
    bool hasGpsTime = false;
    bool hasRgb = false;

    bool operator==(const PointCloudPackagePoint&) const = default;
};

struct PointCloudBounds {
    double minX = 0;
    double maxX = 0;
    double minY = 0;
    double maxY = 0;
    double minZ = 0;
    double maxZ = 0;

    /// Inside out, so that the first Include sets it.
    static constexpr PointCloudBounds Empty()
    {
        constexpr double far = std::numeric_limits<double>::infinity();
        return {far, -far, far, -far, far, -far};
    }
    void Include(const PointCloudBounds& other)
    {
        *this = {std::min(minX, other.minX), std::max(maxX, other.maxX),
                 std::min(minY, other.minY), std::max(maxY, other.maxY),
                 std::min(minZ, other.minZ), std::max(maxZ, other.maxZ)};
    }
    void Include(double x, double y, double z) { Include({x, x, y, y, z, z}); }
    MapExtent Range() const { return {minX, maxX, minY, maxY}; }

    bool operator==(const PointCloudBounds&) const = default;
};

/// Row r, column c is at 4r + c; clip coordinates are the row (x, y, z, 1) times the matrix, with
/// absolute coordinates. OpenSceneGraph keeps its matrices the same way.
using PointCloudViewProjection = std::array<double, 16>;

/// Half the width of the accepted view in clip space: 1 is the screen.
inline constexpr double DefaultPointCloudClipExtent = 1.5;

struct PointCloudPackageProgress {
    enum Stage { CheckingSources, Tiling, Compressing, Finished, Querying, Profiling };

    int stage = CheckingSources;
    int percent = 0;
    std::uint64_t current = 0;
    std::uint64_t total = 0;
    std::string message;
};

/// Called on the thread that runs the operation. May be empty.
using PointCloudPackageProgressCallback = std::function<void(const PointCloudPackageProgress&)>;

inline void ReportProgress(const PointCloudPackageProgressCallback& progress,
                           PointCloudPackageProgress::Stage stage, int percent,
                           const std::string& message, std::uint64_t current = 0,
                           std::uint64_t total = 0)
{
    if (progress)
        progress({stage, std::clamp(percent, 0, 100), current, total, message});
}

using PointCloudVisitor = std::function<void(const PointCloudPackagePoint&)>;

/// False for a box in which no point can matter, which is then passed over. May be empty.
using PointCloudBoxFilter = std::function<bool(const PointCloudBounds&)>;

} // namespace JqDomain
