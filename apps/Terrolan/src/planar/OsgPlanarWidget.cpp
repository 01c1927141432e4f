#include "planar/OsgPlanarWidget.h"

#include "app/Log.h"

namespace Terrolan {

using JqShared::Log;
using OsgEvent = osgGA::GUIEventAdapter;

namespace {

constexpr int RefineMs = 180;
constexpr int PollMs = 50;

} // namespace

OsgPlanarWidget::OsgPlanarWidget(QWindow* parent) : ViewWindow(parent)
{
    setMinimumSize({200, 150});
    viewer()->setSceneData(m_scene.rootGroup());
    viewer()->setCameraManipulator(m_manipulator);
    viewer()->getCamera()->setComputeNearFarMode(osg::CullSettings::DO_NOT_COMPUTE_NEAR_FAR);

    m_refineTimer.setSingleShot(true);
    m_pollTimer.setSingleShot(true);
    connect(&m_refineTimer, &QTimer::timeout, this, &OsgPlanarWidget::refreshImageLayers);
    connect(&m_pollTimer, &QTimer::timeout, this, &OsgPlanarWidget::pollReads);
    for (const auto signal : {&QWindow::widthChanged, &QWindow::heightChanged})
        connect(this, signal, this, &OsgPlanarWidget::onSizeChanged);
    onSizeChanged();
}

OsgPlanarWidget::~OsgPlanarWidget()
{
    shutdown();
    disconnect(this, nullptr, this, nullptr);
}

MapExtent OsgPlanarWidget::visibleExtent() const
{
    return m_manipulator->visibleExtent();
}

MapViewport OsgPlanarWidget::mapViewport() const
{
    return {visibleExtent(), deviceSize().width(), deviceSize().height()};
}

std::optional<osg::Vec2d> OsgPlanarWidget::screenToMap(const QPointF& position) const
{
    if (size().isEmpty())
        return std::nullopt;
    const MapExtent seen = visibleExtent();
    return osg::Vec2d(seen.minX + seen.Width() * position.x() / width(),
                      seen.maxY - seen.Height() * position.y() / height());
}

void OsgPlanarWidget::zoomToExtent(const MapExtent& extent)
{
    moveCamera([&] { m_manipulator->setExtent(extent); });
}

void OsgPlanarWidget::centerOnExtent(const MapExtent& extent, int pixels)
{
    const osg::Vec2d centre((extent.minX + extent.maxX) / 2, (extent.minY + extent.maxY) / 2);
    moveCamera(
        [&] { m_manipulator->lookAt(centre, extent.Width() * width() / std::max(pixels, 1)); });
}

void OsgPlanarWidget::moveCamera(const std::function<void()>& move)
{
    m_fittedExtent.reset();
    const MapExtent before = visibleExtent();
    move();
    m_scene.grid().updateGridForViewWidth(m_manipulator->viewWidth());
    if (visibleExtent() != before)
        refreshImageLayers();
    update();
}

void OsgPlanarWidget::fitExtent(const MapExtent& extent)
{
    zoomToExtent(extent);
    m_fittedExtent = extent;
}

void OsgPlanarWidget::zoomToFullExtent()
{
    if (const auto extent = m_scene.dataExtent()) {
        Log::WriteLog("zoomToFullExtent 数据范围 " + DescribeExtent(*extent));
        fitExtent(*extent);
    }
}

void OsgPlanarWidget::setCoordinateGridVisible(bool visible)
{
    m_scene.grid().setCoordinateGridVisible(visible);
    update();
}

void OsgPlanarWidget::setCursorMovedCallback(std::function<void(double, double)> callback)
{
    m_cursorMovedCallback = std::move(callback);
}

void OsgPlanarWidget::setViewChangedCallback(std::function<void()> callback)
{
    m_viewChangedCallback = std::move(callback);
}

void OsgPlanarWidget::refreshImageLayers()
{
    if (isShutDown())
        return;
    m_scene.refreshImageLayers(mapViewport());
    keepPolling();
    update();
}

void OsgPlanarWidget::pollReads()
{
    // While the view is moving, a follow-up read can wait for the refine timer.
    if (m_scene.anyLayerReadReady() ||
        (!m_refineTimer.isActive() && m_scene.anyLayerWantsFollowUpRead()))
        refreshImageLayers();
    else
        keepPolling();
}

void OsgPlanarWidget::keepPolling()
{
    if (m_scene.anyLayerReadPending() || m_scene.anyLayerWantsFollowUpRead())
        m_pollTimer.start(PollMs);
}

/// Also while the view goes on moving, so that it gets sharper under the hand.
void OsgPlanarWidget::refineSoon()
{
    if (!isShutDown() && !m_refineTimer.isActive())
        m_refineTimer.start(RefineMs);
}

void OsgPlanarWidget::onSizeChanged()
{
    if (height() > 0)
        m_manipulator->setAspectRatio(double(width()) / height());
    if (m_fittedExtent)
        m_manipulator->setExtent(*m_fittedExtent);
    refineSoon();
}

void OsgPlanarWidget::onViewMoved()
{
    m_fittedExtent.reset();
    m_scene.grid().updateGridForViewWidth(m_manipulator->viewWidth());
    refineSoon();
    update();
    if (m_viewChangedCallback)
        m_viewChangedCallback();
}

void OsgPlanarWidget::initializeView()
{
    Log::WriteLog(
        QString("OsgPlanarWidget::initializeGL 被调用 size=%1x%2").arg(width()).arg(height()));
}

/// Qt draws the first frame of a new size before it tells of the new width and height.
void OsgPlanarWidget::viewResized()
{
    onSizeChanged();
}

void OsgPlanarWidget::beforeFrame()
{
    viewer()->getCamera()->setProjectionMatrix(m_manipulator->computeProjectionMatrix());
    m_scene.vectors().updateScreenOverlay(mapViewport());
}

void OsgPlanarWidget::aboutToShutDown()
{
    m_refineTimer.stop();
    m_pollTimer.stop();
    m_cursorMovedCallback = {};
    m_viewChangedCallback = {};
    m_scene.cancelPendingReads();
}

bool OsgPlanarWidget::forwardMouseEvent(const QSinglePointEvent& event, OsgEvent::EventType type,
                                        float wheelDelta)
{
    if (isShutDown() || size().isEmpty())
        return false;
    const osg::ref_ptr forwarded = new OsgEvent;
    forwarded->setEventType(type);
    forwarded->setWindowRectangle(0, 0, width(), height());
    forwarded->setX(float(event.position().x()));
    forwarded->setY(float(event.position().y()));
    forwarded->setButton(OsgEvent::MIDDLE_MOUSE_BUTTON);
    forwarded->setScrollingMotionDelta(0, wheelDelta);
    return m_manipulator->handle(*forwarded, *viewer());
}

void OsgPlanarWidget::mousePressEvent(QMouseEvent* event)
{
    forwardMouseEvent(*event, OsgEvent::PUSH);
}

void OsgPlanarWidget::mouseReleaseEvent(QMouseEvent* event)
{
    forwardMouseEvent(*event, OsgEvent::RELEASE);
    refineSoon();
}

void OsgPlanarWidget::mouseMoveEvent(QMouseEvent* event)
{
    if (const auto point = screenToMap(event->position()); point && m_cursorMovedCallback)
        m_cursorMovedCallback(point->x(), point->y());
    // A tool or a dialog may have swallowed the release.
    if (event->buttons() == Qt::NoButton)
        forwardMouseEvent(*event, OsgEvent::RELEASE);
    else if (forwardMouseEvent(*event, OsgEvent::DRAG))
        onViewMoved();
}

void OsgPlanarWidget::wheelEvent(QWheelEvent* event)
{
    if (forwardMouseEvent(*event, OsgEvent::SCROLL, float(event->angleDelta().y())))
        onViewMoved();
}

} // namespace Terrolan
