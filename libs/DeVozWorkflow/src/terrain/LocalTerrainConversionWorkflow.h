#pragma once

#include "terrain/LocalTerrainConversionService.h"

namespace DeVozWorkflow {

class ILocalTerrainConversionWorkflow {
public:
    virtual ~ILocalTerrainConversionWorkflow() = default;
    virtual JqDomain::TifSourceInspectionResult
    InspectSourceTif(const std::string& sourceTifPath) const = 0;
    virtual JqDomain::TifToJqtConversionResult
    ConvertTifToJqt(const JqDomain::TifToJqtConversionRequest& request,
                    JqDomain::TerrainProgressCallback progress,
                    JqShared::CancelCallback canceled) const = 0;
    virtual JqDomain::TerrainPackageInfo InspectTerrainPackage(const std::string& path) const = 0;
    virtual std::string Description() const = 0;
};

/// One run of converting or inspecting terrain, on the thread that made the workflow.
class LocalTerrainConversionWorkflow final : public ILocalTerrainConversionWorkflow {
public:
    JqDomain::TifSourceInspectionResult
    InspectSourceTif(const std::string& sourceTifPath) const override;
    JqDomain::TifToJqtConversionResult
    ConvertTifToJqt(const JqDomain::TifToJqtConversionRequest& request,
                    JqDomain::TerrainProgressCallback progress,
                    JqShared::CancelCallback canceled) const override;
    JqDomain::TerrainPackageInfo InspectTerrainPackage(const std::string& path) const override;
    std::string Description() const override;

private:
    std::unique_ptr<DeVozService::ILocalTerrainConversionService> m_service =
        std::make_unique<DeVozService::LocalTerrainConversionService>();
};

} // namespace DeVozWorkflow
