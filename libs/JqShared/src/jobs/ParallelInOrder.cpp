#include "jobs/ParallelInOrder.h"

#include <algorithm>
#include <future>
#include <vector>

namespace JqShared {

void ParallelInOrder(std::size_t count, unsigned slotCount, const SlotWork& prepare,
                     const SlotWork& take)
{
    slotCount = std::max(slotCount, 1u);
    // With both policies the caller does the work itself when no thread is to be had.
    const auto policy = count > 1 && slotCount > 1 ? std::launch::async | std::launch::deferred
                                                   : std::launch::deferred;
    std::vector<std::future<void>> running(slotCount);
    std::size_t started = 0;
    for (std::size_t index = 0; index < count; ++index) {
        for (; started < std::min(count, index + slotCount); ++started) {
            const unsigned slot = started % slotCount;
            running[slot] = std::async(policy, std::cref(prepare), started, slot);
        }
        running[index % slotCount].get();
        take(index, index % slotCount);
    }
}

} // namespace JqShared
