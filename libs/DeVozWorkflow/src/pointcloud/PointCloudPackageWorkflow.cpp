#include "pointcloud/PointCloudPackageWorkflow.h"

namespace DeVozWorkflow {

using namespace JqDomain;

PointCloudPackageBuildResult
PointCloudPackageWorkflow::EnsurePackage(const PointCloudPackageBuildRequest& request,
                                         PointCloudPackageProgressCallback progress,
                                         JqShared::CancelCallback canceled) const
{
    return m_service->EnsurePackage(request, std::move(progress), std::move(canceled));
}

PointCloudPackageInfo PointCloudPackageWorkflow::InspectPackage(const std::string& path) const
{
    return m_service->InspectPackage(path);
}

PointCloudPackageQueryResult
PointCloudPackageWorkflow::Query(const PointCloudPackageQueryRequest& request,
                                 PointCloudPackageProgressCallback progress,
                                 JqShared::CancelCallback canceled) const
{
    return m_service->Query(request, std::move(progress), std::move(canceled));
}

void PointCloudPackageWorkflow::VisitDirectLasPoints(const DeVozIO::DirectLasLodStore& store,
                                                     const MapExtent& range,
                                                     const PointCloudVisitor& visitor,
                                                     const PointCloudBoxFilter& mayMatter) const
{
    m_service->VisitDirectLasPoints(store, range, visitor, mayMatter);
}

PointCloudProfileResult
PointCloudPackageWorkflow::ExtractPackageProfile(const PointCloudProfileRequest& request,
                                                 PointCloudPackageProgressCallback progress,
                                                 JqShared::CancelCallback canceled) const
{
    return m_service->ExtractPackageProfile(request, std::move(progress), std::move(canceled));
}

PointCloudProfileResult PointCloudPackageWorkflow::ExtractDirectLasProfile(
    const DeVozIO::DirectLasLodStore& store, const PointCloudProfileRequest& request,
    PointCloudPackageProgressCallback progress, JqShared::CancelCallback canceled) const
{
    return m_service->ExtractDirectLasProfile(store, request, std::move(progress),
                                              std::move(canceled));
}

PointCloudPackageBuildResult
PointCloudPackageWorkflow::OpenOrBuildPackage(const PointCloudPackageBuildRequest& request,
                                              PointCloudPackageProgressCallback progress,
                                              JqShared::CancelCallback canceled) const
{
    return m_service->OpenOrBuildPackage(request, std::move(progress), std::move(canceled));
}

} // namespace DeVozWorkflow
