#pragma once

#include <cstdint>

namespace JqShared {

/// What the machine has to spare at one moment. A figure that can't be had is 0.
struct SystemResourceSnapshot {
    std::uint64_t totalPhysicalBytes = 0;
    std::uint64_t availablePhysicalBytes = 0; // counts the file cache, which gives way
    std::uint64_t workingSetBytes = 0;        // of this process
    std::uint64_t firstPathAvailableBytes = 0;
    std::uint64_t secondPathAvailableBytes = 0;
    int hardwareThreads = 0; // at least 1 once queried
};

} // namespace JqShared
