#pragma once

#include "jobs/Progress.h"
#include "pointcloud/PointCloudPackageRecords.h"

namespace DeVozIO {

/// The work of Query. It throws the user's text or JqShared::Canceled; what a query of one level
/// has found by then stays in `result`.
void QueryPackage(const JqDomain::PointCloudPackageQueryRequest& request,
                  const JqDomain::PointCloudPackageProgressCallback& progress,
                  const JqShared::CancelCallback& canceled,
                  JqDomain::PointCloudPackageQueryResult& result);

} // namespace DeVozIO
