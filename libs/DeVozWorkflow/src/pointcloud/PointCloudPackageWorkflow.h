#pragma once

#include "pointcloud/PointCloudPackageService.h"

namespace DeVozWorkflow {

/// One run on a point cloud; PointCloudPackageProcessor and DirectLasLodStore say what each does.
class PointCloudPackageWorkflow {
public:
    JqDomain::PointCloudPackageBuildResult
    EnsurePackage(const JqDomain::PointCloudPackageBuildRequest& request,
                  JqDomain::PointCloudPackageProgressCallback progress = {},
                  JqShared::CancelCallback canceled = {}) const
    {
        return m_service->EnsurePackage(request, std::move(progress), std::move(canceled));
    }

    JqDomain::PointCloudPackageInfo InspectPackage(const std::string& path) const
    {
        return m_service->InspectPackage(path);
    }

    JqDomain::PointCloudPackageQueryResult
    Query(const JqDomain::PointCloudPackageQueryRequest& request,
          JqDomain::PointCloudPackageProgressCallback progress = {},
          JqShared::CancelCallback canceled = {}) const
    {
        return m_service->Query(request, std::move(progress), std::move(canceled));
    }

    void VisitDirectLasPoints(const DeVozIO::DirectLasLodStore& store,
                              const JqDomain::PointCloudRange& range,
                              const JqDomain::PointCloudVisitor& visitor,
                              const JqDomain::PointCloudBoxFilter& mayMatter = {}) const
    {
        m_service->VisitDirectLasPoints(store, range, visitor, mayMatter);
    }

    JqDomain::PointCloudProfileResult
    ExtractPackageProfile(const JqDomain::PointCloudProfileRequest& request,
                          JqDomain::PointCloudPackageProgressCallback progress = {},
                          JqShared::CancelCallback canceled = {}) const
    {
        return m_service->ExtractPackageProfile(request, std::move(progress), std::move(canceled));
    }

    JqDomain::PointCloudProfileResult
    ExtractDirectLasProfile(const DeVozIO::DirectLasLodStore& store,
                            const JqDomain::PointCloudProfileRequest& request,
                            JqDomain::PointCloudPackageProgressCallback progress = {},
                            JqShared::CancelCallback canceled = {}) const
    {
        return m_service->ExtractDirectLasProfile(store, request, std::move(progress),
                                                  std::move(canceled));
    }

    /// The file work of loading a layer: opens one .jlas, or packs LAS and LAZ files first.
    JqDomain::PointCloudPackageBuildResult
    OpenOrBuildPackage(const JqDomain::PointCloudPackageBuildRequest& request,
                       JqDomain::PointCloudPackageProgressCallback progress = {},
                       JqShared::CancelCallback canceled = {}) const
    {
        return m_service->OpenOrBuildPackage(request, std::move(progress), std::move(canceled));
    }

private:
    std::unique_ptr<DeVozService::IPointCloudPackageService> m_service =
        std::make_unique<DeVozService::PointCloudPackageService>();
};

} // namespace DeVozWorkflow
