#include "levelstore/RasterMemory.h"

#include "GdalSetup.h"
#include "app/SystemResources.h"

#include <gdal.h>

#include <algorithm>
#include <mutex>

namespace Terrolan {

namespace {

constexpr std::int64_t MiB = 1 << 20;

} // namespace

std::int64_t ComputeRasterMemoryBudget(std::uint64_t physicalBytes)
{
    constexpr std::int64_t step = 256 * MiB;
    return std::clamp(std::int64_t(physicalBytes / 10) / step * step, 512 * MiB, 4096 * MiB);
}

std::int64_t ComputeRasterMemoryBudget()
{
    return ComputeRasterMemoryBudget(JqShared::QuerySystemResourceSnapshot().totalPhysicalBytes);
}

std::int64_t RecommendedGdalCacheBytes(std::int64_t budget)
{
    return std::clamp(budget / 2, 512 * MiB, 1024 * MiB);
}

void EnsureGdalInitialized()
{
    static std::once_flag once;
    std::call_once(once, [] {
        JqGdal::EnsureGdalReady();
        GDALSetCacheMax64(RecommendedGdalCacheBytes());
    });
}

} // namespace Terrolan
