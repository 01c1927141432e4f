#include "HugePages.h"

#include <memory>

#include <sys/mman.h>

namespace JqShared {

void PreferHugePages(const void* start, std::size_t bytes)
{
    constexpr std::size_t HugePage = 2 << 20;
    void* first = const_cast<void*>(start);
    if (std::align(HugePage, HugePage, first, bytes))
        ::madvise(first, bytes - bytes % HugePage, MADV_HUGEPAGE);
}

} // namespace JqShared
