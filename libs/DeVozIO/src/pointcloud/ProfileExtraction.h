#pragma once

#include "jobs/Progress.h"
#include "pointcloud/PointCloudProfileRecords.h"
#include "pointcloud/PointCloudRecords.h"

namespace DeVozIO {

inline constexpr char ProfileCanceledText[] = "点云断面查询已取消。";

/// The work of ExtractProfile. It throws the user's text or JqShared::Canceled; the points found by
/// then stay in `result`.
void ExtractProfileFromFiles(const JqDomain::PointCloudProfileRequest& request,
                             const JqDomain::PointCloudPackageProgressCallback& progress,
                             const JqShared::CancelCallback& canceled,
                             JqDomain::PointCloudProfileResult& result);

} // namespace DeVozIO
