#pragma once

#include "jobs/Progress.h"
#include "pointcloud/PointCloudPackageRecords.h"

namespace DeVozIO {

/// The work of EnsurePackage. It throws the user's text or JqShared::Canceled, and then leaves the
/// old package and nothing else behind.
JqDomain::PointCloudPackageBuildResult
BuildOrReusePackage(const JqDomain::PointCloudPackageBuildRequest& request,
                    const JqDomain::PointCloudPackageProgressCallback& progress,
                    const JqShared::CancelCallback& canceled);

} // namespace DeVozIO
