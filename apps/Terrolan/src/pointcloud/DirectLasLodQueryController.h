#pragma once

#include "jobs/BackgroundJob.h"
#include "pointcloud/DirectLasLodStore.h"

#include <QTimer>

#include <optional>

namespace Terrolan {

/// Queries an in-memory store for a moving view, on another thread and one at a time. Normally a
/// query starts 250 ms after the last request, and a newer request makes its answer stale. In the
/// interactive mode one starts every 80 ms, and only a request with another key does.
class DirectLasLodQueryController : public QObject {
public:
    /// Also gets failed results. `key` is that of the request.
    using ResultHandler =
        std::function<void(const JqDomain::DirectLasQueryResult& result, std::uint64_t key)>;

    explicit DirectLasLodQueryController(QObject* parent = nullptr);

    /// These two cancel.
    void setStore(std::shared_ptr<DeVozIO::DirectLasLodStore> store);
    void setInteractive(bool interactive);
    void setResultHandler(ResultHandler handler) { m_handler = std::move(handler); }

    /// A range without an area is ignored.
    void requestView(const JqDomain::MapExtent& range, std::uint64_t maxPoints, std::uint64_t key);
    /// Waits for a running query. Nothing is handed over afterwards.
    void cancel();

private:
    int intervalMs() const { return m_interactive ? 80 : 250; }
    void startPendingQuery();
    void finishQuery(const JqDomain::DirectLasQueryResult& result);

    QTimer m_settleTimer;
    std::shared_ptr<DeVozIO::DirectLasLodStore> m_store;
    ResultHandler m_handler;
    bool m_interactive = false;
    bool m_runningIsStale = false;
    std::optional<JqDomain::DirectLasQueryRequest> m_pending;
    std::uint64_t m_key = 0;
    JqShared::BackgroundJob m_job;
};

} // namespace Terrolan
