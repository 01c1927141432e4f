#include "pointcloud/DirectLasLodQueryController.h"

#include "pointcloud/PointCloudVisibleSnapshot.h"

#include <utility>

namespace Terrolan {

using namespace JqDomain;

DirectLasLodQueryController::DirectLasLodQueryController(QObject* parent) : QObject(parent)
{
    m_settleTimer.setSingleShot(true);
    connect(&m_settleTimer, &QTimer::timeout, this,
            &DirectLasLodQueryController::startPendingQuery);
}

void DirectLasLodQueryController::setStore(std::shared_ptr<DeVozIO::DirectLasLodStore> store)
{
    cancel();
    m_store = std::move(store);
}

void DirectLasLodQueryController::setInteractive(bool interactive)
{
    cancel();
    m_interactive = interactive;
}

void DirectLasLodQueryController::requestView(const MapExtent& range, std::uint64_t maxPoints,
                                              std::uint64_t key)
{
    if (!IsValidBox(range))
        return;
    if (std::exchange(m_key, key) != key || !m_interactive)
        m_runningIsStale = true;
    m_pending = DirectLasQueryRequest{range.minX, range.maxX, range.minY, range.maxY, maxPoints};
    if (!m_interactive || !m_settleTimer.isActive())
        m_settleTimer.start(intervalMs());
}

void DirectLasLodQueryController::cancel()
{
    m_settleTimer.stop();
    m_pending.reset();
    m_job.abandon();
    m_job.waitForFinished();
}

void DirectLasLodQueryController::startPendingQuery()
{
    if (!m_pending || !m_store || !m_store->IsLoaded() || m_job.isRunning())
        return;
    m_runningIsStale = false;
    m_job.start([store = m_store, request = *std::exchange(m_pending, {})](
                    const JqShared::JobControl&) { return store->QueryRange(request); },
                [this](const DirectLasQueryResult& result) { finishQuery(result); });
}

void DirectLasLodQueryController::finishQuery(const DirectLasQueryResult& result)
{
    if (!m_runningIsStale && m_handler)
        m_handler(result, m_key);
    if (m_pending)
        m_settleTimer.start(m_interactive ? intervalMs() : 0);
}

} // namespace Terrolan
