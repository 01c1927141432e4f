#pragma once

#include "map/Layer.h"
#include "tiles/TileQueue.h"

namespace Globe {

/// When a layer is asked again for a tile that is still in view.
struct RetryTimes {
    Clock::duration afterDecline = std::chrono::seconds(2);
    Clock::duration afterFailure = std::chrono::seconds(10);
};

/// The line to one shown layer. Each has a queue of its own, so that a dead server holds up
/// neither local layers nor other servers. GUI thread only.
class LayerFeed {
public:
    LayerFeed(std::shared_ptr<Layer> layer, const RetryTimes& retry);

    const Layer& layer() const { return *m_layer; }
    /// Nothing while the layer is still finding out; it takes no jobs until then.
    const std::optional<Coverage>& coverage() const { return m_coverage; }
    TileQueue& queue() { return m_queue; }

    /// At the start of a frame. Also keeps `coverage` up to date.
    std::vector<TileResult> takeResults();
    void ask(const TileKey& key, double distance, std::uint64_t generation = 0);
    /// At its end: what wasn't asked for in this frame is dropped.
    void submit();

private:
    std::shared_ptr<Layer> m_layer;
    RetryTimes m_retry;
    std::optional<Coverage> m_coverage;
    Clock::time_point m_nextCoverageTry;
    std::vector<TileJob> m_jobs;
    TileQueue m_queue;
};

} // namespace Globe
