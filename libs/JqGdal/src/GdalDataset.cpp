#include "GdalDataset.h"

#include "GdalFailureListener.h"
#include "GdalSetup.h"

#include <algorithm>

namespace JqGdal {

Dataset OpenRaster(const std::string& utf8Path)
{
    InitializeGdalOnce();
    CPLErrorReset();
    return Dataset(GDALDataset::Open(utf8Path.c_str(),
                                     GDAL_OF_RASTER | GDAL_OF_READONLY | GDAL_OF_VERBOSE_ERROR));
}

std::string LastGdalError(const char* fallback)
{
    const std::string message = CPLGetLastErrorMsg();
    return message.empty() ? fallback : message;
}

std::string WithGdalReason(const std::string& sentence, const char* separator)
{
    const std::string reason = CPLGetLastErrorMsg();
    return reason.empty() ? sentence : sentence + separator + reason;
}

bool CloseWritten(Dataset dataset, std::string* error)
{
    if (!dataset)
        return false;
    GdalFailureListener listener;
    dataset->FlushCache();
    dataset.reset();
    const auto& failure = listener.Failure();
    if (failure && error)
        *error = *failure;
    return !failure;
}

int GdalProgressAdapter(double fraction, const char*, void* bridge)
{
    const auto* callbacks = static_cast<const GdalProgressBridge*>(bridge);
    if (!callbacks)
        return TRUE;
    if (callbacks->isCancelled && callbacks->isCancelled())
        return FALSE;
    if (callbacks->onProgress)
        callbacks->onProgress(std::clamp(fraction, 0.0, 1.0));
    return TRUE;
}

} // namespace JqGdal
