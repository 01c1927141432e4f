#pragma once

#include <cstddef>
#include <functional>

namespace JqShared {

/// The processor's threads, at least 1.
unsigned HardwareThreads();

/// Calls `work(index, worker)` for every index below `count`, handed out in order to at most
/// `threads` workers, and returns when all are done. `worker` is below `threads` and serves to pick
/// a buffer; worker 0 is the calling thread. After an exception no further index starts, and the
/// first one is thrown to the caller.
void ParallelFor(std::size_t count, unsigned threads,
                 const std::function<void(std::size_t index, unsigned worker)>& work);

/// For many small items: calls `work(first, end)` for consecutive blocks of the indexes below
/// `count`, on all threads. A few thousand items make one block and start no thread.
void ParallelForBlocks(std::size_t count,
                       const std::function<void(std::size_t first, std::size_t end)>& work);

} // namespace JqShared
