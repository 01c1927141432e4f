#include "pointcloud/PointCloudPackageService.h"

namespace DeVozService {

using namespace JqDomain;

PointCloudPackageBuildResult
PointCloudPackageService::EnsurePackage(const PointCloudPackageBuildRequest& request,
                                        PointCloudPackageProgressCallback progress,
                                        JqShared::CancelCallback canceled) const
{
    return m_processor->EnsurePackage(request, std::move(progress), std::move(canceled));
}

PointCloudPackageInfo PointCloudPackageService::InspectPackage(const std::string& path) const
{
    return m_processor->InspectPackage(path);
}

PointCloudPackageQueryResult
PointCloudPackageService::Query(const PointCloudPackageQueryRequest& request,
                                PointCloudPackageProgressCallback progress,
                                JqShared::CancelCallback canceled) const
{
    return m_processor->Query(request, std::move(progress), std::move(canceled));
}

void PointCloudPackageService::VisitDirectLasPoints(const DeVozIO::DirectLasLodStore& store,
                                                    const PointCloudRange& range,
                                                    const PointCloudVisitor& visitor,
                                                    const PointCloudBoxFilter& mayMatter) const
{
    store.VisitPointsInRange(range, visitor, mayMatter);
}

PointCloudProfileResult
PointCloudPackageService::ExtractPackageProfile(const PointCloudProfileRequest& request,
                                                PointCloudPackageProgressCallback progress,
                                                JqShared::CancelCallback canceled) const
{
    return m_processor->ExtractProfile(request, std::move(progress), std::move(canceled));
}

PointCloudProfileResult PointCloudPackageService::ExtractDirectLasProfile(
    const DeVozIO::DirectLasLodStore& store, const PointCloudProfileRequest& request,
    PointCloudPackageProgressCallback progress, JqShared::CancelCallback canceled) const
{
    return store.ExtractProfile(request, std::move(progress), std::move(canceled));
}

} // namespace DeVozService
