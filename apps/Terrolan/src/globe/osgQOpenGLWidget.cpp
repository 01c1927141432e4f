#include "globe/osgQOpenGLWidget.h"

#include "app/Log.h"
#include "camera/GlobeCamera.h"
#include "view/WheelZoom.h"

#include <QMouseEvent>

namespace Terrolan {

namespace {

using Event = osgGA::GUIEventAdapter;
using JqShared::Log;

constexpr int FastFrameMs = 16;
constexpr int IdleFrameMs = 80;
constexpr int FastAfterInputMs = 1500;
constexpr int FastAfterLoadingMs = 600;
constexpr int CursorRestMs = 180;

unsigned ButtonNumber(Qt::MouseButton button)
{
    return button == Qt::LeftButton     ? 1
           : button == Qt::MiddleButton ? 2
           : button == Qt::RightButton  ? 3
                                        : 0;
}

} // namespace

osgQOpenGLWidget::osgQOpenGLWidget(QWindow* parent) : ViewWindow(parent)
{
    setFlag(Qt::FramelessWindowHint);
    m_sceneRoot->setName("SceneRoot");
    m_modelRoot->setName("ObliqueDatasetsRoot");
    m_sceneRoot->addChild(m_modelRoot);
    viewer()->setSceneData(m_sceneRoot);
    usePerspective();
    Globe::LimitDepthToHorizon(*viewer()->getCamera());
    setClearColor({0.2, 0.3, 0.5, 1});

    m_frameTimer.setTimerType(Qt::PreciseTimer);
    connect(&m_frameTimer, &QTimer::timeout, this, &osgQOpenGLWidget::updateScene);
}

osgQOpenGLWidget::~osgQOpenGLWidget()
{
    shutdown();
}

void osgQOpenGLWidget::setMapNode(Globe::MapNode* mapNode, const GlobeOverlay* overlay)
{
    if (isShutDown())
        return;
    m_sceneRoot->removeChild(m_mapNode);
    m_mapNode = mapNode;
    m_overlay = overlay;
    if (mapNode)
        m_sceneRoot->insertChild(0, mapNode);
    update();
}

Globe::EarthManipulator* osgQOpenGLWidget::manipulator() const
{
    return viewer() ? dynamic_cast<Globe::EarthManipulator*>(viewer()->getCameraManipulator())
                    : nullptr;
}

void osgQOpenGLWidget::setClearColor(const osg::Vec4f& color)
{
    if (viewer())
        viewer()->getCamera()->setClearColor(color);
}

void osgQOpenGLWidget::setCursorCallback(std::function<void(const GlobeCursor&)> callback)
{
    m_cursorCallback = std::move(callback);
}

std::optional<Globe::GeoPoint> osgQOpenGLWidget::pickGeoPoint(QPointF point) const
{
    if (!m_mapNode || size().isEmpty())
        return std::nullopt;
    return Globe::PickAt(*viewer()->getCamera(), 2 * point.x() / width() - 1,
                         1 - 2 * point.y() / height());
}

Globe::GeoExtent osgQOpenGLWidget::visibleGeoExtent() const
{
    Globe::GeoExtent seen = {180, 90, -180, -90};
    for (const double row : {0.5, 1.5, 2.5})
        for (const double column : {0.5, 1.5, 2.5})
            if (const auto hit = pickGeoPoint({column / 3 * width(), row / 3 * height()}))
                seen = {std::min(seen.west, hit->longitude), std::min(seen.south, hit->latitude),
                        std::max(seen.east, hit->longitude), std::max(seen.north, hit->latitude)};
    return seen;
}

void osgQOpenGLWidget::updateCursorGeoPosition()
{
    m_cursorOutdated = false;
    m_cursorRest.setRemainingTime(CursorRestMs);
    if (!m_cursorCallback || !m_pointer)
        return;
    GlobeCursor cursor;
    if (const auto hit = pickGeoPoint(*m_pointer)) {
        const auto eye =
            Globe::ToGeographic(viewer()->getCamera()->getInverseViewMatrix().getTrans());
        cursor = {*hit, eye ? eye->height : 0, true};
    }
    m_cursorCallback(cursor);
}

void osgQOpenGLWidget::initializeView()
{
    hurryFor(FastAfterInputMs);
}

void osgQOpenGLWidget::updateScene()
{
    setFrameInterval(m_fastFrames.hasExpired() ? IdleFrameMs : FastFrameMs);
    if (m_cursorOutdated && m_cursorRest.hasExpired())
        updateCursorGeoPosition();
    if (!m_mapNode || !isExposed())
        return;
    if (isFrameDue())
        update();
    else
        m_sinceFrame.invalidate(); // a rest is no slow frame
}

bool osgQOpenGLWidget::isFrameDue() const
{
    if (!m_fastFrames.hasExpired() || (m_overlay && m_overlay->isFrameDue()))
        return true;
    const osg::Camera& camera = *viewer()->getCamera();
    const Globe::EarthManipulator* mover = manipulator();
    if (mover && (mover->isFlying() || mover->getInverseMatrix() != camera.getViewMatrix()))
        return true;
    // It takes what has been loaded, asks again for what has failed, and follows the map.
    Globe::Terrain& terrain = m_mapNode->terrain();
    terrain.update(camera.getViewMatrix(), camera.getProjectionMatrix(), deviceSize().height());
    return terrain.changeCount() != m_lastTerrainChange;
}

void osgQOpenGLWidget::afterFrame()
{
    if (const qint64 ms = m_sinceFrame.isValid() ? m_sinceFrame.elapsed() : 0; ms > 0)
        m_smoothedFps = m_smoothedFps > 0 ? 0.8 * m_smoothedFps + 0.2 * 1000 / ms : 1000.0 / ms;
    m_sinceFrame.start();

    if (m_mapNode) {
        const unsigned change = m_mapNode->terrain().changeCount();
        if (std::exchange(m_lastTerrainChange, change) != change ||
            (manipulator() && manipulator()->isFlying()))
            hurryFor(FastAfterLoadingMs);

        const auto basis = std::tuple(viewer()->getCamera()->getViewMatrix(), size(),
                                      m_mapNode->terrain().heightChangeCount());
        m_cursorOutdated |= std::exchange(m_cursorBasis, basis) != basis;
    }
}

void osgQOpenGLWidget::hurryFor(int ms)
{
    m_fastFrames = std::max(m_fastFrames, QDeadlineTimer(ms));
    setFrameInterval(FastFrameMs);
}

void osgQOpenGLWidget::setFrameInterval(int ms)
{
    if (!isShutDown() && (ms != m_frameTimer.interval() || !m_frameTimer.isActive()))
        m_frameTimer.start(ms);
}

void osgQOpenGLWidget::aboutToShutDown()
{
    Log::WriteLog("地球渲染窗口关闭：开始");
    m_frameTimer.stop();
    m_cursorCallback = nullptr;
    m_smoothedFps = 0;
    // These three are the base class's next steps.
    Log::WriteLog("地球渲染窗口关闭：标记 Viewer done");
    Log::WriteLog("地球渲染窗口关闭：取消 DatabasePager");
    Log::WriteLog("地球渲染窗口关闭：断开相机图形上下文");
}

void osgQOpenGLWidget::afterShutDown()
{
    m_mapNode = nullptr;
    m_overlay = nullptr;
    m_sceneRoot = nullptr;
    Log::WriteLog("地球渲染窗口关闭：完成");
}

void osgQOpenGLWidget::notifyActivity()
{
    hurryFor(FastAfterInputMs);
    update();
    emit navigationActivity();
}

/// Null while there is none.
osgGA::EventQueue* osgQOpenGLWidget::queueFor(const QInputEvent& event) const
{
    if (osgGA::EventQueue* queue = eventQueue()) {
        const Qt::KeyboardModifiers held = event.modifiers();
        queue->getCurrentEventState()->setModKeyMask(
            (held & Qt::ShiftModifier ? Event::MODKEY_SHIFT : 0) |
            (held & Qt::ControlModifier ? Event::MODKEY_CTRL : 0) |
            (held & Qt::AltModifier ? Event::MODKEY_ALT : 0));
    }
    return eventQueue();
}

void osgQOpenGLWidget::keyPressEvent(QKeyEvent* event)
{
    notifyActivity();
    if (osgGA::EventQueue* queue = queueFor(*event))
        queue->keyPress(event->key());
}

void osgQOpenGLWidget::keyReleaseEvent(QKeyEvent* event)
{
    notifyActivity();
    if (osgGA::EventQueue* queue = queueFor(*event))
        queue->keyRelease(event->key());
}

void osgQOpenGLWidget::mousePressEvent(QMouseEvent* event)
{
    notifyActivity();
    const QPointF at = event->position() * devicePixelRatio();
    if (osgGA::EventQueue* queue = queueFor(*event))
        queue->mouseButtonPress(at.x(), at.y(), ButtonNumber(event->button()));
}

void osgQOpenGLWidget::mouseReleaseEvent(QMouseEvent* event)
{
    notifyActivity();
    const QPointF at = event->position() * devicePixelRatio();
    if (osgGA::EventQueue* queue = queueFor(*event))
        queue->mouseButtonRelease(at.x(), at.y(), ButtonNumber(event->button()));
}

void osgQOpenGLWidget::mouseMoveEvent(QMouseEvent* event)
{
    // The camera needs no other moves, and without a frame they would pile up.
    if (event->buttons() != Qt::NoButton) {
        notifyActivity();
        const QPointF at = event->position() * devicePixelRatio();
        if (osgGA::EventQueue* queue = queueFor(*event))
            queue->mouseMotion(at.x(), at.y());
    }
    m_pointer = event->position();
    updateCursorGeoPosition();
}

void osgQOpenGLWidget::wheelEvent(QWheelEvent* event)
{
    notifyActivity();
    if (Globe::EarthManipulator* camera = manipulator())
        camera->zoom(WheelZoomFactor(event->angleDelta().y()));
}

} // namespace Terrolan
