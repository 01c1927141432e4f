#pragma once

#include "jobs/Progress.h"
#include "terrain/TerrainPackageRecords.h"

namespace DeVozIO {

/// Turns an elevation GeoTIFF into a .jdem file of the request's profile; never throws and holds no
/// state. Progress arrives on the calling thread, but `canceled` is asked by several at once. After
/// a failure or a cancel, an older target is as it was and no temporary file remains.
class LocalTerrainPackageConverter {
public:
    static JqDomain::TifSourceInspectionResult InspectSourceTif(const std::string& sourceTifPath);
    static JqDomain::TifToJqtConversionResult
    ConvertTifToJqt(const JqDomain::TifToJqtConversionRequest& request,
                    JqDomain::TerrainProgressCallback progress = {},
                    JqShared::CancelCallback canceled = {});
    /// Checks a .jdem tile package and reads its index; `valid` and `message` tell.
    static JqDomain::TerrainPackageInfo InspectJqt(const std::string& path);
};

} // namespace DeVozIO
