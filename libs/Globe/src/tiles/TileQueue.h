#pragma once

#include "geo/GeoHeightField.h"
#include "geo/TileKey.h"
#include "net/TileRequest.h"

#include <QImage>

#include <chrono>
#include <memory>

namespace Globe {

using Clock = std::chrono::steady_clock;

/// Plain data: a worker never touches the scene.
struct TileResult {
    TileKey key;
    /// That of its job, by which the owner knows an outdated result.
    std::uint64_t generation = 0;
    Outcome outcome = Outcome::Answered;
    QImage image;
    GeoHeightField heights;
};

struct TileJob {
    TileKey key;
    /// From the eye. Coarse tiles go first, and among them the near ones.
    double distance = 0;
    std::uint64_t generation = 0;
    /// Fills in image or heights. It holds its own references, since it may outlive the queue.
    std::function<void(TileRequest&, TileResult&)> work;
};

/// Worker threads of its own, and the jobs that wait for them. Its owner, on the GUI thread, says
/// in every frame what it still wants, and never waits for a job.
class TileQueue {
public:
    explicit TileQueue(int threads);
    ~TileQueue() { cancel(); }
    TileQueue(const TileQueue&) = delete;
    TileQueue& operator=(const TileQueue&) = delete;

    /// Drops all waiting jobs for these. A tile has one job at a time, until its result is taken.
    void replaceJobs(std::vector<TileJob> jobs);
    std::vector<TileResult> takeResults(std::size_t limit = -1);
    /// No job waits or runs, and no result is left.
    bool isIdle() const;

    /// For good: drops all jobs and tells the running ones to stop.
    void cancel();
    /// After `cancel`. False when a thread is still at work at the deadline.
    bool waitForThreads(Clock::time_point deadline) const;

private:
    struct Shared;

    std::shared_ptr<Shared> m_shared;
    int m_threadLimit;
};

} // namespace Globe
