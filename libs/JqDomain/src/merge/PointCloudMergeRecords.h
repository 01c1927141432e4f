#pragma once

#include "CoordinatePoint.h"

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

// Merging overlapping LiDAR flights. A source is one cloud with its SBET trajectories.
namespace JqDomain {

struct PointCloudMergeDiscoveryRequest {
    std::vector<std::string> pointCloudPaths;
    std::vector<std::string> sbetPaths;
    int deletedClass = 12;
};

struct PointCloudMergeSource {
    std::string sourceId;
    std::string pointCloudPath;
    std::vector<std::string> sbetPaths;
};

struct [[nodiscard]] PointCloudMergeDiscoveryResult {
    bool success = false;
    std::vector<PointCloudMergeSource> sources; // in the order of the clouds
    int sbetCount = 0;
    std::string message;
};

/// The ground that a source keeps where others have points too.
struct PointCloudMergeBoundaryPolygon {
    std::string sourceId;
    std::string pointCloudPath;
    double acquisitionTime = 0;        // seconds since 1970
    std::vector<CoordinatePoint> ring; // without the closing point
};

struct PointCloudMergeTrajectoryPolyline {
    std::string sourceId;
    std::vector<CoordinatePoint> points; // z is the GPS time
};

struct [[nodiscard]] PointCloudMergeBoundaryModel {
    bool success = false;
    std::vector<PointCloudMergeBoundaryPolygon> boundaryPolygons; // one a source, in their order
    std::vector<PointCloudMergeTrajectoryPolyline> trajectoryPolylines; // one an SBET file
    std::string message;
};

struct PointCloudMergeRequest {
    std::vector<PointCloudMergeSource> sources;
    std::string outputReviewFilePath;
    int firstRetainedClass = 21;
    int secondRetainedClass = 22;
    int deletedClass = 12;
    /// Without any, each source's territory is a buffer around its survey lines.
    std::vector<PointCloudMergeBoundaryPolygon> boundaryPolygons;
};

struct PointCloudMergeSourceSummary {
    std::string sourceId;
    std::string pointCloudPath;
    int retainedClass = 0;
    std::uint64_t inputPoints = 0;
    std::uint64_t keptPoints = 0;
    std::uint64_t seamFillPoints = 0;
    std::uint64_t unopposedEndPoints = 0;
    std::uint64_t deletedPoints = 0;
};

struct PointCloudMergeSeam {
    std::string leftSourceId;
    std::string rightSourceId;
    double x = 0; // a place that both cover
    double y = 0;
    double distance = 0; // between their polygons
};

/// No gaps are filled along seams, so the counts of fills, ends and holes stay 0.
struct [[nodiscard]] PointCloudMergeResult {
    bool success = false;
    bool canceled = false;
    std::string outputReviewFilePath;
    std::string coordinateSystem;
    std::uint64_t totalPoints = 0;
    std::uint64_t keptPoints = 0;
    std::uint64_t seamFillPoints = 0;
    std::uint64_t fillRegionCount = 0;
    std::uint64_t unopposedEndPoints = 0;
    std::uint64_t unopposedEndCount = 0;
    std::uint64_t keptHoleCount = 0;
    std::uint64_t deletedPoints = 0;
    std::vector<PointCloudMergeSourceSummary> sources; // only on success
    std::vector<PointCloudMergeSeam> seams;
    std::string warning; // what the user should look at, after a success too; part of the message
    std::string message;
};

struct PointCloudMergeProgress {
    int stage = 0;
    int percent = 0;
    std::uint64_t processed = 0; // both 0 for a step that counts nothing
    std::uint64_t total = 0;
    std::string message;
};

/// May be empty.
using PointCloudMergeProgressCallback = std::function<void(const PointCloudMergeProgress&)>;

} // namespace JqDomain
