#pragma once

#include "pointcloud/JlasFormat.h"
#include "pointcloud/PointCloudPackageRecords.h"

namespace DeVozIO {

/// All of a package but its points. It holds no file open.
struct JlasOpenedPackage {
    JlasHeader header;
    JqDomain::PointCloudPackageInfo info;
    std::vector<JlasIndexEntry> index;
};

/// Throws the user's text for a file that is no sound package. Every entry of the result lies
/// inside the file and has at most JlasMostPointsPerBlock points.
JlasOpenedPackage ReadJlasPackage(const std::string& path);

} // namespace DeVozIO
