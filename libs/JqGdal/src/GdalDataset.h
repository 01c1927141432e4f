#pragma once

#include <gdal_priv.h>

#include <functional>
#include <string>

namespace JqGdal {

/// Closes its dataset when it goes. That is enough after reading, but not after writing.
using Dataset = GDALDatasetUniquePtr;

/// Opens a raster read-only, setting GDAL up if need be. Null on failure; LastGdalError then
/// says why. A file that would lead to other files or addresses counts as none.
Dataset OpenRaster(const std::string& utf8Path);
/// The same for a description that the program itself wrote, of pictures elsewhere.
Dataset OpenVirtualRaster(const std::string& utf8Path);

/// This thread's last message from GDAL, else the fallback.
std::string LastGdalError(const char* fallback);
/// The sentence, followed by the separator and that message if there is one.
std::string WithGdalReason(const std::string& sentence, const char* separator = "：");

/// The one way to finish a dataset that was written, a temporary one too. GDAL keeps written
/// blocks in its cache, so a full disk shows only here. `error` gets GDAL's first complaint.
/// Deleting a failed file is left to the caller.
[[nodiscard]] bool CloseWritten(Dataset dataset, std::string* error = nullptr);

/// The user data of GdalProgressAdapter; either function may be empty.
struct GdalProgressBridge {
    std::function<void(double fraction)> onProgress;
    std::function<bool()> isCancelled;
};

/// A GDALProgressFunc: reports 0 to 1, and makes GDAL stop when the work is cancelled.
int GdalProgressAdapter(double fraction, const char* message, void* bridge);

} // namespace JqGdal
