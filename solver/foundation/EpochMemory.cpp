#include "foundation/EpochMemory.h"

#include <cstdlib>
#include <new>

#include <sys/mman.h>

namespace mostrane {
namespace {

constexpr std::size_t HugePage = 2 << 20;

class HugePages : public std::pmr::memory_resource {
    void* do_allocate(std::size_t bytes, std::size_t) override
    {
        const std::size_t size = (bytes + HugePage - 1) / HugePage * HugePage;
        void* const block = std::aligned_alloc(HugePage, size);
        if (!block)
            throw std::bad_alloc();
        madvise(block, size, MADV_HUGEPAGE); // no more than a wish
        return block;
    }
    void do_deallocate(void* block, std::size_t, std::size_t) override { std::free(block); }
    bool do_is_equal(const memory_resource& other) const noexcept override
    {
        return this == &other;
    }
};

HugePages& Pages()
{
    static HugePages pages;
    return pages;
}

} // namespace

EpochMemory::EpochMemory() : monotonic_buffer_resource(HugePage - 64, &Pages()) {}

} // namespace mostrane
