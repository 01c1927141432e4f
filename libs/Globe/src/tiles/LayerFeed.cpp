#include "tiles/LayerFeed.h"

namespace Globe {

LayerFeed::LayerFeed(std::shared_ptr<Layer> layer, const RetryTimes& retry)
    : m_layer(std::move(layer)), m_retry(retry), m_coverage(m_layer->coverage()),
      m_queue(m_layer->loaderCount())
{
}

std::vector<TileResult> LayerFeed::takeResults()
{
    std::vector<TileResult> results = m_queue.takeResults();
    if (m_coverage || results.empty())
        return results;
    m_coverage = m_layer->coverage();
    m_nextCoverageTry = Clock::now() + m_retry.afterFailure;
    return {};
}

void LayerFeed::ask(const TileKey& key, double distance, std::uint64_t generation)
{
    const auto work = [layer = m_layer](TileRequest& request, TileResult& result) {
        if (auto* images = dynamic_cast<ImageLayer*>(layer.get()))
            result.image = images->createImage(result.key, request);
        else if (auto* elevation = dynamic_cast<ElevationLayer*>(layer.get()))
            result.heights = elevation->createHeightFieldImplementation(result.key, request);
    };
    m_jobs.push_back({key, distance, generation, work});
}

void LayerFeed::submit()
{
    if (!m_coverage && Clock::now() >= m_nextCoverageTry)
        m_jobs.push_back({.work = [layer = m_layer](TileRequest& request, TileResult&) {
            layer->findCoverage(request);
        }});
    m_queue.replaceJobs(std::exchange(m_jobs, {}));
}

} // namespace Globe
