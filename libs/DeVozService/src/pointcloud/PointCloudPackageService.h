#pragma once

#include "pointcloud/PointCloudPackageProcessor.h"

namespace DeVozService {

/// Point clouds in .jlas packages: all that the processor does, and opening what a user chose.
class PointCloudPackageService : public DeVozIO::PointCloudPackageProcessor {
public:
    /// Takes one .jlas, which is inspected, or LAS and LAZ files, which are packed into
    /// `outputPath`. Without a temporary directory it builds in the user's cache.
    static JqDomain::PointCloudPackageBuildResult
    OpenOrBuildPackage(const JqDomain::PointCloudPackageBuildRequest& request,
                       JqDomain::PointCloudPackageProgressCallback progress = {},
                       JqShared::CancelCallback canceled = {});
};

} // namespace DeVozService
