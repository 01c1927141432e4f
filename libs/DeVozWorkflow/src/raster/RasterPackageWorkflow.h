#pragma once

#include "raster/RasterPackageService.h"

#include <memory>

namespace DeVozWorkflow {

/// One run of packing or inspecting a .jdom pyramid, on the thread that made the workflow.
class RasterPackageWorkflow {
public:
    JqDomain::RasterPackageSourceInfo InspectSource(const std::string& path) const;
    JqDomain::RasterPackageConversionResult
    Build(const JqDomain::RasterPackageConversionRequest& request,
          JqDomain::RasterPackageProgressCallback progress = {},
          JqShared::CancelCallback canceled = {}) const;
    JqDomain::RasterPackageInfo InspectPackage(const std::string& path) const;

private:
    std::unique_ptr<DeVozService::IRasterPackageService> m_service =
        std::make_unique<DeVozService::RasterPackageService>();
};

} // namespace DeVozWorkflow
