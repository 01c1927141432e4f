#pragma once

#include "jobs/BackgroundJob.h"
#include "pointcloud/PointCloudVisibleSnapshot.h"

#include <QTimer>

#include <optional>

namespace Terrolan {

/// Queries a package for a moving view: once the requests have settled, on another thread, one at
/// a time. Only the answer to the newest request is handed over, whether it succeeded or not.
class JqcLodQueryController : public QObject {
public:
    using ResultHandler = std::function<void(const PointCloudVisibleSnapshot&)>;

    explicit JqcLodQueryController(QObject* parent = nullptr);

    /// 250 ms at first.
    void setSettleInterval(int ms) { m_settleMs = std::max(ms, 0); }
    void setResultHandler(ResultHandler handler) { m_handler = std::move(handler); }

    /// Its boxes are widened by its margin, within the data. Ignored without a path or valid boxes.
    void requestView(const PointCloudViewRequest& request);
    /// Waits for a running query. Nothing is handed over afterwards.
    void cancel();

private:
    void startPendingQuery();
    void finishQuery(const PointCloudVisibleSnapshot& snapshot);

    int m_settleMs = 250;
    QTimer m_settleTimer;
    std::optional<PointCloudViewRequest> m_pending;
    ResultHandler m_handler;
    JqShared::BackgroundJob m_job;
};

} // namespace Terrolan
