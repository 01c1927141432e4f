#pragma once

#include "terrain/LocalTerrainPackageConverter.h"

#include <memory>

namespace DeVozService {

class ILocalTerrainConversionService {
public:
    virtual ~ILocalTerrainConversionService() = default;
    virtual JqDomain::TifSourceInspectionResult
    InspectSourceTif(const std::string& sourceTifPath) const = 0;
    virtual JqDomain::TifToJqtConversionResult
    ConvertTifToJqt(const JqDomain::TifToJqtConversionRequest& request,
                    JqDomain::TerrainProgressCallback progress,
                    JqShared::CancelCallback canceled) const = 0;
    virtual JqDomain::TerrainPackageInfo InspectTerrainPackage(const std::string& path) const = 0;
};

/// Elevation rasters into .jdem files.
class LocalTerrainConversionService final : public ILocalTerrainConversionService {
public:
    JqDomain::TifSourceInspectionResult
    InspectSourceTif(const std::string& sourceTifPath) const override;
    JqDomain::TifToJqtConversionResult
    ConvertTifToJqt(const JqDomain::TifToJqtConversionRequest& request,
                    JqDomain::TerrainProgressCallback progress,
                    JqShared::CancelCallback canceled) const override;
    JqDomain::TerrainPackageInfo InspectTerrainPackage(const std::string& path) const override;

private:
    std::unique_ptr<DeVozIO::ILocalTerrainPackageConverter> m_converter =
        std::make_unique<DeVozIO::LocalTerrainPackageConverter>();
};

} // namespace DeVozService
