#pragma once

#include "jobs/Progress.h"
#include "pointcloud/PointCloudPackageRecords.h"
#include "pointcloud/PointCloudProfileRecords.h"

namespace DeVozIO {

/// Builds and reads .jlas packages. Nothing is thrown. Any number of threads may use it at once;
/// the callbacks may be empty and are called on the caller's thread only.
class PointCloudPackageProcessor {
public:
    /// Builds the package, unless a sound one of the same, unchanged sources is there. Whatever
    /// stops it, an old file stays whole. Memory does not grow with the number of points.
    static JqDomain::PointCloudPackageBuildResult
    EnsurePackage(const JqDomain::PointCloudPackageBuildRequest& request,
                  JqDomain::PointCloudPackageProgressCallback progress = {},
                  JqShared::CancelCallback canceled = {});

    /// For a bad file: not valid, with the reason in `message`.
    static JqDomain::PointCloudPackageInfo InspectPackage(const std::string& path);

    /// Cheap to repeat: the process keeps recent indexes and 256 MiB of unpacked blocks.
    static JqDomain::PointCloudPackageQueryResult
    Query(const JqDomain::PointCloudPackageQueryRequest& request,
          JqDomain::PointCloudPackageProgressCallback progress = {},
          JqShared::CancelCallback canceled = {});
    static JqDomain::PointCloudProfileResult
    ExtractProfile(const JqDomain::PointCloudProfileRequest& request,
                   JqDomain::PointCloudPackageProgressCallback progress = {},
                   JqShared::CancelCallback canceled = {});
};

} // namespace DeVozIO
