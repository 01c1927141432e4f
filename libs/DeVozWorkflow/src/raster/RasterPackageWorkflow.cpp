#include "raster/RasterPackageWorkflow.h"

namespace DeVozWorkflow {

using namespace JqDomain;

RasterPackageSourceInfo RasterPackageWorkflow::InspectSource(const std::string& path) const
{
    return m_service->InspectSource(path);
}

RasterPackageConversionResult
RasterPackageWorkflow::Build(const RasterPackageConversionRequest& request,
                             RasterPackageProgressCallback progress,
                             JqShared::CancelCallback canceled) const
{
    return m_service->Build(request, std::move(progress), std::move(canceled));
}

RasterPackageInfo RasterPackageWorkflow::InspectPackage(const std::string& path) const
{
    return m_service->InspectPackage(path);
}

} // namespace DeVozWorkflow
