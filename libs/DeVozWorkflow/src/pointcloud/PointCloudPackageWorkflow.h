#pragma once

#include "pointcloud/PointCloudPackageService.h"

namespace DeVozWorkflow {

/// One run on a point cloud; PointCloudPackageProcessor and DirectLasLodStore say what each does.
class PointCloudPackageWorkflow {
public:
    JqDomain::PointCloudPackageBuildResult
    EnsurePackage(const JqDomain::PointCloudPackageBuildRequest& request,
                  JqDomain::PointCloudPackageProgressCallback progress = {},
                  JqShared::CancelCallback canceled = {}) const;
    JqDomain::PointCloudPackageInfo InspectPackage(const std::string& path) const;
    JqDomain::PointCloudPackageQueryResult
    Query(const JqDomain::PointCloudPackageQueryRequest& request,
          JqDomain::PointCloudPackageProgressCallback progress = {},
          JqShared::CancelCallback canceled = {}) const;
    void VisitDirectLasPoints(const DeVozIO::DirectLasLodStore& store,
                              const JqDomain::MapExtent& range,
                              const JqDomain::PointCloudVisitor& visitor,
                              const JqDomain::PointCloudBoxFilter& mayMatter = {}) const;
    JqDomain::PointCloudProfileResult
    ExtractPackageProfile(const JqDomain::PointCloudProfileRequest& request,
                          JqDomain::PointCloudPackageProgressCallback progress = {},
                          JqShared::CancelCallback canceled = {}) const;
    JqDomain::PointCloudProfileResult
    ExtractDirectLasProfile(const DeVozIO::DirectLasLodStore& store,
                            const JqDomain::PointCloudProfileRequest& request,
                            JqDomain::PointCloudPackageProgressCallback progress = {},
                            JqShared::CancelCallback canceled = {}) const;
    /// The file work of loading a layer: opens one .jlas, or packs LAS and LAZ files first.
    JqDomain::PointCloudPackageBuildResult
    OpenOrBuildPackage(const JqDomain::PointCloudPackageBuildRequest& request,
                       JqDomain::PointCloudPackageProgressCallback progress = {},
                       JqShared::CancelCallback canceled = {}) const;

private:
    std::unique_ptr<DeVozService::IPointCloudPackageService> m_service =
        std::make_unique<DeVozService::PointCloudPackageService>();
};

} // namespace DeVozWorkflow
