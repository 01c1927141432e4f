#include "pointcloud/PointCloudPackageProcessor.h"

#include "GuardInPlace.h"
#include "pointcloud/JlasBuilder.h"
#include "pointcloud/JlasQuery.h"
#include "pointcloud/JlasReader.h"
#include "pointcloud/LasSources.h"
#include "pointcloud/ProfileBand.h"
#include "pointcloud/ProfileExtraction.h"

namespace DeVozIO {

using namespace JqDomain;

PointCloudPackageBuildResult
PointCloudPackageProcessor::EnsurePackage(const PointCloudPackageBuildRequest& request,
                                          PointCloudPackageProgressCallback progress,
                                          JqShared::CancelCallback canceled)
{
    return Guarded<PointCloudPackageBuildResult>(
        [&] { return BuildOrReusePackage(request, progress, canceled); });
}

PointCloudPackageInfo PointCloudPackageProcessor::InspectPackage(const std::string& path)
{
    try {
        return ReadJlasPackage(CleanCloudPath(path)).info;
    } catch (...) {
        return {.path = path, .message = JqShared::CurrentErrorText()};
    }
}

PointCloudPackageQueryResult
PointCloudPackageProcessor::Query(const PointCloudPackageQueryRequest& request,
                                  PointCloudPackageProgressCallback progress,
                                  JqShared::CancelCallback canceled)
{
    PointCloudPackageQueryResult result;
    GuardInPlace(result, [&] { QueryPackage(request, progress, canceled, result); });
    return result;
}

PointCloudProfileResult
PointCloudPackageProcessor::ExtractProfile(const PointCloudProfileRequest& request,
                                           PointCloudPackageProgressCallback progress,
                                           JqShared::CancelCallback canceled)
{
    PointCloudProfileResult result = JqAlgorithm::StartProfileResult(request);
    GuardInPlace(result, [&] { ExtractProfileFromFiles(request, progress, canceled, result); });
    return result;
}

} // namespace DeVozIO
