#include "terrain/LocalTerrainConversionService.h"

namespace DeVozService {

using namespace JqDomain;

TifSourceInspectionResult
LocalTerrainConversionService::InspectSourceTif(const std::string& sourceTifPath) const
{
    return m_converter->InspectSourceTif(sourceTifPath);
}

TifToJqtConversionResult
LocalTerrainConversionService::ConvertTifToJqt(const TifToJqtConversionRequest& request,
                                               TerrainProgressCallback progress,
                                               JqShared::CancelCallback canceled) const
{
    return m_converter->ConvertTifToJqt(request, std::move(progress), std::move(canceled));
}

TerrainPackageInfo
LocalTerrainConversionService::InspectTerrainPackage(const std::string& path) const
{
    return m_converter->InspectJqt(path);
}

} // namespace DeVozService
