#include "AllocationLimit.h"

#include <cstdlib>
#include <limits>
#include <new>
#include <utility>

namespace {

constinit thread_local std::size_t largest = std::numeric_limits<std::size_t>::max();

} // namespace

// The whole program allocates through these, the libraries that it loads included. They stand
// together, so that a memory checker sees each piece go back where it came from.
void* operator new(std::size_t size, const std::nothrow_t&) noexcept
{
    return size <= largest ? std::malloc(size > 0 ? size : 1) : nullptr;
}

void* operator new(std::size_t size)
{
    if (void* memory = operator new(size, std::nothrow))
        return memory;
    throw std::bad_alloc();
}

void operator delete(void* memory) noexcept
{
    std::free(memory);
}

void operator delete(void* memory, std::size_t) noexcept
{
    std::free(memory);
}

namespace DeVozIO {

AllocationLimit::AllocationLimit(std::size_t bytes) : m_before(std::exchange(largest, bytes)) {}

AllocationLimit::~AllocationLimit()
{
    largest = m_before;
}

} // namespace DeVozIO
