#pragma once

#include "jobs/Progress.h"
#include "pointcloud/PointCloudPackageRecords.h"
#include "pointcloud/PointCloudProfileRecords.h"

namespace DeVozIO {

class IPointCloudPackageProcessor {
public:
    virtual ~IPointCloudPackageProcessor() = default;

    /// Builds the package, unless a sound one of the same, unchanged sources is there. Whatever
    /// stops it, an old file stays whole. Memory does not grow with the number of points.
    virtual JqDomain::PointCloudPackageBuildResult
    EnsurePackage(const JqDomain::PointCloudPackageBuildRequest& request,
                  JqDomain::PointCloudPackageProgressCallback progress,
                  JqShared::CancelCallback canceled) const = 0;

    /// For a bad file: not valid, with the reason in `message`.
    virtual JqDomain::PointCloudPackageInfo InspectPackage(const std::string& path) const = 0;

    /// Cheap to repeat: the process keeps recent indexes and 256 MiB of unpacked blocks.
    virtual JqDomain::PointCloudPackageQueryResult
    Query(const JqDomain::PointCloudPackageQueryRequest& request,
          JqDomain::PointCloudPackageProgressCallback progress,
          JqShared::CancelCallback canceled) const = 0;

    virtual JqDomain::PointCloudProfileResult
    ExtractProfile(const JqDomain::PointCloudProfileRequest& request,
                   JqDomain::PointCloudPackageProgressCallback progress,
                   JqShared::CancelCallback canceled) const = 0;
};

/// Builds and reads .jlas packages. Nothing is thrown. Any number of threads may use it at once;
/// the callbacks may be empty and are called on the caller's thread only.
class PointCloudPackageProcessor final : public IPointCloudPackageProcessor {
public:
    JqDomain::PointCloudPackageBuildResult
    EnsurePackage(const JqDomain::PointCloudPackageBuildRequest& request,
                  JqDomain::PointCloudPackageProgressCallback progress,
                  JqShared::CancelCallback canceled) const override;
    JqDomain::PointCloudPackageInfo InspectPackage(const std::string& path) const override;
    JqDomain::PointCloudPackageQueryResult
    Query(const JqDomain::PointCloudPackageQueryRequest& request,
          JqDomain::PointCloudPackageProgressCallback progress,
          JqShared::CancelCallback canceled) const override;
    JqDomain::PointCloudProfileResult
    ExtractProfile(const JqDomain::PointCloudProfileRequest& request,
                   JqDomain::PointCloudPackageProgressCallback progress,
                   JqShared::CancelCallback canceled) const override;
};

} // namespace DeVozIO
