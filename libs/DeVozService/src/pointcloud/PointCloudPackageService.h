#pragma once

#include "pointcloud/DirectLasLodStore.h"
#include "pointcloud/PointCloudPackageProcessor.h"

namespace DeVozService {

class IPointCloudPackageService {
public:
    virtual ~IPointCloudPackageService() = default;
    virtual JqDomain::PointCloudPackageBuildResult
    EnsurePackage(const JqDomain::PointCloudPackageBuildRequest& request,
                  JqDomain::PointCloudPackageProgressCallback progress,
                  JqShared::CancelCallback canceled) const = 0;
    virtual JqDomain::PointCloudPackageInfo InspectPackage(const std::string& path) const = 0;
    virtual JqDomain::PointCloudPackageQueryResult
    Query(const JqDomain::PointCloudPackageQueryRequest& request,
          JqDomain::PointCloudPackageProgressCallback progress,
          JqShared::CancelCallback canceled) const = 0;
    virtual void VisitDirectLasPoints(const DeVozIO::DirectLasLodStore& store,
                                      const JqDomain::MapExtent& range,
                                      const JqDomain::PointCloudVisitor& visitor,
                                      const JqDomain::PointCloudBoxFilter& mayMatter) const = 0;
    virtual JqDomain::PointCloudProfileResult
    ExtractPackageProfile(const JqDomain::PointCloudProfileRequest& request,
                          JqDomain::PointCloudPackageProgressCallback progress,
                          JqShared::CancelCallback canceled) const = 0;
    virtual JqDomain::PointCloudProfileResult
    ExtractDirectLasProfile(const DeVozIO::DirectLasLodStore& store,
                            const JqDomain::PointCloudProfileRequest& request,
                            JqDomain::PointCloudPackageProgressCallback progress,
                            JqShared::CancelCallback canceled) const = 0;

    /// Takes what a user chose: one .jlas, which is inspected, or LAS and LAZ files, which are
    /// packed into `outputPath`. Without a temporary directory it builds in the user's cache.
    virtual JqDomain::PointCloudPackageBuildResult
    OpenOrBuildPackage(const JqDomain::PointCloudPackageBuildRequest& request,
                       JqDomain::PointCloudPackageProgressCallback progress,
                       JqShared::CancelCallback canceled) const = 0;
};

/// Point clouds, in .jlas packages or in memory.
class PointCloudPackageService final : public IPointCloudPackageService {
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
    void VisitDirectLasPoints(const DeVozIO::DirectLasLodStore& store,
                              const JqDomain::MapExtent& range,
                              const JqDomain::PointCloudVisitor& visitor,
                              const JqDomain::PointCloudBoxFilter& mayMatter) const override;
    JqDomain::PointCloudProfileResult
    ExtractPackageProfile(const JqDomain::PointCloudProfileRequest& request,
                          JqDomain::PointCloudPackageProgressCallback progress,
                          JqShared::CancelCallback canceled) const override;
    JqDomain::PointCloudProfileResult
    ExtractDirectLasProfile(const DeVozIO::DirectLasLodStore& store,
                            const JqDomain::PointCloudProfileRequest& request,
                            JqDomain::PointCloudPackageProgressCallback progress,
                            JqShared::CancelCallback canceled) const override;
    JqDomain::PointCloudPackageBuildResult
    OpenOrBuildPackage(const JqDomain::PointCloudPackageBuildRequest& request,
                       JqDomain::PointCloudPackageProgressCallback progress,
                       JqShared::CancelCallback canceled) const override;

private:
    std::unique_ptr<DeVozIO::IPointCloudPackageProcessor> m_processor =
        std::make_unique<DeVozIO::PointCloudPackageProcessor>();
};

} // namespace DeVozService
