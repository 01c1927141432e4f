#pragma once

#include "jobs/Progress.h"
#include "terrain/TerrainPackageRecords.h"

namespace DeVozIO {

class ILocalTerrainPackageConverter {
public:
    virtual ~ILocalTerrainPackageConverter() = default;
    virtual JqDomain::TifSourceInspectionResult
    InspectSourceTif(const std::string& sourceTifPath) const = 0;
    virtual JqDomain::TifToJqtConversionResult
    ConvertTifToJqt(const JqDomain::TifToJqtConversionRequest& request,
                    JqDomain::TerrainProgressCallback progress,
                    JqShared::CancelCallback canceled) const = 0;
    virtual JqDomain::TerrainPackageInfo InspectJqt(const std::string& path) const = 0;
};

/// Turns an elevation GeoTIFF into a .jdem file of the request's profile; never throws and holds no
/// state. Progress arrives on the calling thread, but `canceled` is asked by several at once. After
/// a failure or a cancel, an older target is as it was and no temporary file remains.
class LocalTerrainPackageConverter final : public ILocalTerrainPackageConverter {
public:
    JqDomain::TifSourceInspectionResult
    InspectSourceTif(const std::string& sourceTifPath) const override;
    JqDomain::TifToJqtConversionResult
    ConvertTifToJqt(const JqDomain::TifToJqtConversionRequest& request,
                    JqDomain::TerrainProgressCallback progress,
                    JqShared::CancelCallback canceled) const override;
    JqDomain::TerrainPackageInfo InspectJqt(const std::string& path) const override;
};

} // namespace DeVozIO
