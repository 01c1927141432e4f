#include "terrain/LocalTerrainConversionWorkflow.h"

namespace DeVozWorkflow {

using namespace JqDomain;

TifSourceInspectionResult
LocalTerrainConversionWorkflow::InspectSourceTif(const std::string& sourceTifPath) const
{
    return m_service->InspectSourceTif(sourceTifPath);
}

TifToJqtConversionResult
LocalTerrainConversionWorkflow::ConvertTifToJqt(const TifToJqtConversionRequest& request,
                                                TerrainProgressCallback progress,
                                                JqShared::CancelCallback canceled) const
{
    return m_service->ConvertTifToJqt(request, std::move(progress), std::move(canceled));
}

TerrainPackageInfo
LocalTerrainConversionWorkflow::InspectTerrainPackage(const std::string& path) const
{
    return m_service->InspectTerrainPackage(path);
}

std::string LocalTerrainConversionWorkflow::Description() const
{
    return "Terrolan 本地高程 tif 转 jqt 入口通过 DeVozWorkflow 串联";
}

} // namespace DeVozWorkflow
