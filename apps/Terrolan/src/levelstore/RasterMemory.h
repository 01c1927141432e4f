#pragma once

#include <cstdint>

namespace Terrolan {

/// For the decoded windows of all stores: a tenth of the physical memory in steps of 256 MiB,
/// from 512 MiB to 4 GiB.
std::int64_t ComputeRasterMemoryBudget(std::uint64_t physicalBytes);
std::int64_t ComputeRasterMemoryBudget();

/// For GDAL's own block cache: half of that, from 512 MiB to 1 GiB.
std::int64_t RecommendedGdalCacheBytes(std::int64_t budget = ComputeRasterMemoryBudget());

/// Sets GDAL and its block cache up for the views. From any thread, as often as convenient.
void EnsureGdalInitialized();

} // namespace Terrolan
