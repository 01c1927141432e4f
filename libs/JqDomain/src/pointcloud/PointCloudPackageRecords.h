#pragma once

#include "pointcloud/PointCloudRecords.h"

#include <vector>

// Point-cloud packages; docs/formats/jlas.md describes the file.
namespace JqDomain {

/// A LAS or LAZ file as it was when the package was built.
struct JlasSourceRecord {
    std::string path; // absolute
    std::uint64_t fileBytes = 0;
    std::int64_t lastModifiedMs = 0;
    std::uint64_t pointCount = 0;
    std::uint32_t pointLength = 0;
    bool adjustedStandardGpsTime = false;
    bool hasGpsTime = false;
    double minEast = 0;
    double maxEast = 0;
    double minNorth = 0;
    double maxNorth = 0;

    bool operator==(const JlasSourceRecord&) const = default;
};

/// In an opened package the step and both tile counts are at least 1.
struct JlasLevelRecord {
    int level = 0; // 0 holds every point
    int tileCountX = 0;
    int tileCountY = 0;
    std::uint64_t sampleStep = 0;
    std::uint64_t pointCount = 0;

    bool operator==(const JlasLevelRecord&) const = default;
};

/// A tile of level 0 that has points. Its numbers are the file's and may lie outside the grid.
struct JlasTileSummary {
    std::uint32_t tileX = 0;
    std::uint32_t tileY = 0;
    std::uint64_t pointCount = 0;
    double minZ = 0;
    double maxZ = 0;
};

/// A valid one has a finite extent and at least one source and one level.
struct PointCloudPackageInfo {
    bool valid = false;
    std::string path;
    int version = 0;
    std::uint64_t pointCount = 0;
    // As the sources' headers state it.
    double minX = 0;
    double maxX = 0;
    double minY = 0;
    double maxY = 0;
    double minZ = 0;
    double maxZ = 0;
    bool hasGpsTime = false; // in at least one source
    bool hasRgb = false;
    std::string coordinateReference; // WKT, or empty
    std::vector<JlasSourceRecord> sources;
    std::vector<JlasLevelRecord> levels;
    std::vector<JlasTileSummary> finestTiles;
    std::string message;

    PointCloudBounds Bounds() const { return {minX, maxX, minY, maxY, minZ, maxZ}; }
};

struct PointCloudPackageBuildRequest {
    std::vector<std::string> sourceFiles;
    std::string outputPath;
    std::string temporaryDirectory; // empty: beside the output
    // Each counts as at least 10,000.
    std::uint64_t tileTargetPoints = 250'000;
    std::uint64_t chunkPointLimit = 250'000;
    std::uint64_t rootPointLimit = 100'000;
};

struct [[nodiscard]] PointCloudPackageBuildResult {
    bool success = false;
    bool canceled = false;
    bool reused = false;
    PointCloudPackageInfo info;
    std::string message;
};

struct PointCloudPackageQueryRequest {
    std::string packagePath;
    double minX = 0; // the edges belong to the range
    double maxX = 0;
    double minY = 0;
    double maxY = 0;
    /// Negative: the finest that fits `maxPoints`; with `useViewFrustum` instead a sample of
    /// level 0, spread over the screen and denser around the focus.
    int level = -1;
    std::uint64_t maxPoints = 1'200'000; // 0: all points of a given level
    bool finestLevelOnly = false;        // all points of level 0, whatever the two above say
    bool useViewFrustum = false;
    PointCloudViewProjection viewProjection = {};
    double clipExtent = DefaultPointCloudClipExtent;
    double focusNdcX = 0;
    double focusNdcY = 0;
    /// When set, only the points of the range that it wants are returned.
    std::function<bool(double x, double y)> pointFilter;

    MapExtent Range() const { return {minX, maxX, minY, maxY}; }

    /// The same request for this range.
    [[nodiscard]] PointCloudPackageQueryRequest Over(const MapExtent& range) const
    {
        PointCloudPackageQueryRequest request = *this;
        request.minX = range.minX;
        request.maxX = range.maxX;
        request.minY = range.minY;
        request.maxY = range.maxY;
        return request;
    }
};

struct [[nodiscard]] PointCloudPackageQueryResult {
    bool success = false;
    bool canceled = false;
    int level = -1;
    bool truncated = false; // the budget ended a query with `useViewFrustum` early
    std::uint64_t inspectedPoints = 0;
    std::uint64_t skippedBlocks = 0;
    std::vector<PointCloudPackagePoint> points;
    std::string message;
};

} // namespace JqDomain
