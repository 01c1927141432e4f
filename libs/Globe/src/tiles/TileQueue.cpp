#include "tiles/TileQueue.h"

#include <condition_variable>
#include <mutex>
#include <thread>
#include <unordered_set>

namespace Globe {

struct TileQueue::Shared {
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<TileJob> waiting; // the next one last
    std::unordered_set<std::uint64_t> begun;
    std::vector<TileResult> results;
    std::atomic<bool> canceled = false;
    int threads = 0;

    TileResult run(TileJob job)
    {
        TileRequest request{&canceled};
        TileResult result{job.key, job.generation};
        try {
            job.work(request, result);
            result.outcome = request.outcome;
        } catch (const std::exception&) {
            result.outcome = Outcome::Failed;
        }
        return result;
    }

    void serve()
    {
        std::unique_lock lock(mutex);
        while (true) {
            changed.wait(lock, [this] { return canceled || !waiting.empty(); });
            if (canceled)
                break;
            TileJob job = std::move(waiting.back());
            waiting.pop_back();
            if (!begun.insert(job.key.id()).second)
                continue;
            lock.unlock();
            TileResult result = run(std::move(job));
            lock.lock();
            results.push_back(std::move(result));
        }
        --threads;
        changed.notify_all();
    }
};

TileQueue::TileQueue(int threads) : m_shared(std::make_shared<Shared>()), m_threadLimit(threads) {}

void TileQueue::replaceJobs(std::vector<TileJob> jobs)
{
    std::ranges::sort(jobs, std::greater(),
                      [](const TileJob& job) { return std::pair(job.key.level, job.distance); });
    const std::lock_guard lock(m_shared->mutex);
    if (m_shared->canceled)
        return;
    std::erase_if(jobs, [&](const TileJob& job) { return m_shared->begun.contains(job.key.id()); });
    m_shared->waiting = std::move(jobs);
    if (m_shared->waiting.empty())
        return;
    for (; m_shared->threads < m_threadLimit; ++m_shared->threads)
        std::thread([shared = m_shared] { shared->serve(); }).detach();
    m_shared->changed.notify_all();
}

std::vector<TileResult> TileQueue::takeResults(std::size_t limit)
{
    const std::lock_guard lock(m_shared->mutex);
    auto& results = m_shared->results;
    const auto end = results.begin() + std::min(limit, results.size());
    std::vector<TileResult> taken(results.begin(), end);
    results.erase(results.begin(), end);
    for (const TileResult& result : taken) {
        m_shared->begun.erase(result.key.id());
        // Several tiles may have asked for the same one.
        std::erase_if(m_shared->waiting, [&](const TileJob& job) { return job.key == result.key; });
    }
    return taken;
}

bool TileQueue::isIdle() const
{
    const std::lock_guard lock(m_shared->mutex);
    return m_shared->waiting.empty() && m_shared->begun.empty();
}

void TileQueue::cancel()
{
    const std::lock_guard lock(m_shared->mutex);
    m_shared->canceled = true;
    m_shared->waiting.clear();
    m_shared->changed.notify_all();
}

bool TileQueue::waitForThreads(Clock::time_point deadline) const
{
    std::unique_lock lock(m_shared->mutex);
    return m_shared->changed.wait_until(lock, deadline, [this] { return m_shared->threads == 0; });
}

} // namespace Globe
