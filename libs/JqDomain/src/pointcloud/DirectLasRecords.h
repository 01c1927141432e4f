#pragma once

#include "pointcloud/PointCloudRecords.h"

#include <vector>

namespace JqDomain {

struct DirectLasQueryRequest {
    double minX = 0;
    double maxX = 0;
    double minY = 0;
    double maxY = 0;
    std::uint64_t maxPoints = 0; // must be set
    bool useViewFrustum = false;
    PointCloudViewProjection viewProjection = {};
    double clipExtent = DefaultPointCloudClipExtent;

    MapExtent Range() const { return {minX, maxX, minY, maxY}; }
};

struct [[nodiscard]] DirectLasQueryResult {
    bool success = false;
    std::uint64_t matched = 0; // before thinning
    std::vector<PointCloudPackagePoint> points;
    std::string message;
};

} // namespace JqDomain
