#include "raster/RasterTransformRun.h"

namespace DeVozIO {

void RasterTransformRun::ReportProgress(int percentage, const char* stage,
                                        const std::string& message, int completed, int total) const
{
    if (progress)
        progress({percentage, completed, total, stage, message});
}

void RasterTransformRun::ThrowIfCanceled() const
{
    JqShared::ThrowIfCanceled(canceled, "处理已取消");
}

JqGdal::GdalProgressBridge RasterTransformRun::StepProgress(int start, int end, const char* stage,
                                                            const char* message) const
{
    // GDAL reports every row, and a window need not hear the same figures again.
    auto report = [=, this, last = std::pair(-1, -1)](double fraction) mutable {
        const std::pair<int, int> now(std::lround(start + (end - start) * fraction),
                                      std::lround(100 * fraction));
        if (std::exchange(last, now) != now)
            ReportProgress(now.first, stage, message, now.second, 100);
    };
    return {report, canceled};
}

} // namespace DeVozIO
