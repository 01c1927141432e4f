#include "jobs/ParallelFor.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <system_error>
#include <thread>
#include <vector>

namespace JqShared {

unsigned HardwareThreads()
{
    return std::max(1u, std::thread::hardware_concurrency());
}

void ParallelFor(std::size_t count, unsigned threads,
                 const std::function<void(std::size_t, unsigned)>& work)
{
    std::atomic<std::size_t> next = 0;
    std::atomic<bool> failed = false;
    std::exception_ptr failure;
    const auto run = [&](unsigned worker) {
        try {
            for (std::size_t index; !failed && (index = next++) < count;)
                work(index, worker);
        } catch (...) {
            if (!failed.exchange(true))
                failure = std::current_exception();
        }
    };

    std::vector<std::jthread> helpers;
    try {
        for (unsigned worker = 1; worker < std::min<std::size_t>(threads, count); ++worker)
            helpers.emplace_back(run, worker);
    } catch (const std::system_error&) {
        // The system has no further thread to give; those we have do all the work.
    }
    run(0);
    helpers.clear();
    if (failure)
        std::rethrow_exception(failure);
}

void ParallelForBlocks(std::size_t count, const std::function<void(std::size_t, std::size_t)>& work)
{
    constexpr std::size_t size = 8192;
    ParallelFor((count + size - 1) / size, HardwareThreads(), [&](std::size_t block, unsigned) {
        work(block * size, std::min(count, (block + 1) * size));
    });
}

} // namespace JqShared
