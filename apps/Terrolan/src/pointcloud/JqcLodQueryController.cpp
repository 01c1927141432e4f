#include "pointcloud/JqcLodQueryController.h"

#include <utility>

namespace Terrolan {

using JqDomain::MapExtent;

namespace {

MapExtent Widened(const MapExtent& box, double margin)
{
    return box.Widened(box.Width() * margin, box.Height() * margin);
}

PointCloudViewRequest WithMargins(PointCloudViewRequest request)
{
    const double margin = std::max(request.marginFactor, 0.0);
    request.viewBox = Widened(request.viewBox, margin).Intersected(request.dataBounds);
    request.focusValid = request.focusValid && IsValidBox(request.focusBox);
    request.focusBox = Widened(request.focusBox, margin).Intersected(request.viewBox);
    request.focusValid = request.focusValid && IsValidBox(request.focusBox);
    return request;
}

} // namespace

JqcLodQueryController::JqcLodQueryController(QObject* parent) : QObject(parent)
{
    m_settleTimer.setSingleShot(true);
    connect(&m_settleTimer, &QTimer::timeout, this, &JqcLodQueryController::startPendingQuery);
}

void JqcLodQueryController::requestView(const PointCloudViewRequest& request)
{
    if (CleanPackagePath(request.packagePath).isEmpty() || !IsValidBox(request.dataBounds) ||
        !IsValidBox(request.viewBox))
        return;
    m_pending = request;
    m_job.cancel();
    m_settleTimer.start(m_settleMs);
}

void JqcLodQueryController::cancel()
{
    m_settleTimer.stop();
    m_pending.reset();
    m_job.abandon();
    m_job.waitForFinished();
}

void JqcLodQueryController::startPendingQuery()
{
    if (!m_pending || m_job.isRunning())
        return;
    const PointCloudViewRequest request = WithMargins(*std::exchange(m_pending, {}));
    if (!IsValidBox(request.viewBox))
        return;
    m_job.start(
        [request](const JqShared::JobControl& control) {
            return BuildVisibleSnapshot(request, control.canceled);
        },
        [this](const PointCloudVisibleSnapshot& snapshot) { finishQuery(snapshot); });
}

void JqcLodQueryController::finishQuery(const PointCloudVisibleSnapshot& snapshot)
{
    if (m_pending)
        m_settleTimer.start(0);
    else if (m_handler)
        m_handler(snapshot);
}

} // namespace Terrolan
