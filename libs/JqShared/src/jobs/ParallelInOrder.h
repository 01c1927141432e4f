#pragma once

#include <cstddef>
#include <functional>

namespace JqShared {

using SlotWork = std::function<void(std::size_t index, unsigned slot)>;

/// For work whose results must be taken in order. `prepare` runs on other threads, for up to
/// `slotCount` indexes at once; `take` runs on the calling thread, index by index. A slot picks a
/// buffer: it belongs to one index from its `prepare` to the end of its `take`. `take` may end the
/// run by an exception; one from `prepare` is thrown in that index's turn. No thread outlives the
/// call.
void ParallelInOrder(std::size_t count, unsigned slotCount, const SlotWork& prepare,
                     const SlotWork& take);

} // namespace JqShared
