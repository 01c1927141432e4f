#pragma once

#include <memory_resource>

namespace mostrane {

/// Memory for the records of many epochs, which is freed all at once. A long session touches
/// hundreds of megabytes, and with huge pages the system hands them over several times faster.
class EpochMemory : public std::pmr::monotonic_buffer_resource {
public:
    EpochMemory();
};

} // namespace mostrane
