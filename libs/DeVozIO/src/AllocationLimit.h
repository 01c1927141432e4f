#pragma once

#include <cstddef>

namespace DeVozIO {

/// While it lives, no single allocation of this thread by `new` may exceed so many bytes; one that
/// does throws std::bad_alloc. For libraries that believe any length that a damaged file gives.
class AllocationLimit {
public:
    explicit AllocationLimit(std::size_t bytes);
    ~AllocationLimit();
    AllocationLimit(const AllocationLimit&) = delete;
    AllocationLimit& operator=(const AllocationLimit&) = delete;

private:
    std::size_t m_before;
};

} // namespace DeVozIO
