#include "raster/RasterPackageService.h"

namespace DeVozService {

using namespace JqDomain;

RasterPackageSourceInfo RasterPackageService::InspectSource(const std::string& path) const
{
    return m_processor->InspectSource(path);
}

RasterPackageConversionResult
RasterPackageService::Build(const RasterPackageConversionRequest& request,
                            RasterPackageProgressCallback progress,
                            JqShared::CancelCallback canceled) const
{
    return m_processor->Build(request, std::move(progress), std::move(canceled));
}

RasterPackageInfo RasterPackageService::InspectPackage(const std::string& path) const
{
    return m_processor->InspectPackage(path);
}

} // namespace DeVozService
