#include "view/ViewWindow.h"

#include "view/FirstDraws.h"

#include <QCoreApplication>
#include <QOpenGLContext>
#include <QOpenGLFunctions>
#include <QResizeEvent>
#include <QWheelEvent>
#include <osgDB/DatabasePager>
#include <osgViewer/Renderer>

#include <atomic>

namespace Terrolan {

namespace {

constexpr QSize UnshownSize(800, 600);
constexpr int PagingFrameMs = 30;

QSurfaceFormat ViewFormat()
{
    QSurfaceFormat format;
    format.setRenderableType(QSurfaceFormat::OpenGL);
    format.setVersion(3, 3);
    format.setProfile(QSurfaceFormat::CompatibilityProfile);
    // Without this Mesa gives a core context all the same, and only the clear colour is drawn.
    format.setOption(QSurfaceFormat::DeprecatedFunctions);
    format.setDepthBufferSize(24);
    format.setStencilBufferSize(8);
    format.setSamples(4);
    format.setSwapBehavior(QSurfaceFormat::DoubleBuffer);
    return format;
}

/// OpenSceneGraph reuses the ids of closed windows; this puts an unused one in its place.
void AssignOwnContextId(osg::State& state)
{
    const unsigned int id = NextOsgContextId();
    osg::GraphicsContext::decrementContextIDUsageCount(state.getContextID());
    // OpenSceneGraph would announce this on the console.
    const osg::NotifySeverity level = osg::getNotifyLevel();
    osg::setNotifyLevel(osg::WARN);
    osg::GraphicsContext::incrementContextIDUsageCount(id);
    osg::setNotifyLevel(level);
    state.setContextID(id);
    auto& settings = osg::DisplaySettings::instance();
    settings->setMaxNumberOfGraphicsContexts(
        std::max(settings->getMaxNumberOfGraphicsContexts(), id + 1));
}

/// A new scene would otherwise go to the graphics whole, before its first frame.
void SendOnlyWhatIsDrawn(osg::Camera& camera)
{
    dynamic_cast<osgViewer::Renderer&>(*camera.getRenderer()).setCompileOnNextDraw(false);
}

} // namespace

unsigned int NextOsgContextId()
{
    static std::atomic<unsigned int> next = 0;
    return next++;
}

ViewWindow::ViewWindow(QWindow* parent)
    : QOpenGLWindow(NoPartialUpdate, parent), m_viewer(new osgViewer::Viewer),
      m_firstDraws(std::make_unique<FirstDraws>())
{
    setFormat(ViewFormat());
    m_viewer->setThreadingModel(osgViewer::Viewer::SingleThreaded);
    m_viewer->setKeyEventSetsDone(0);

    osg::Camera* camera = m_viewer->getCamera();
    camera->setViewport(0, 0, 1, 1);
    camera->setClearColor({0, 0, 0, 1});
    camera->setSmallFeatureCullingPixelSize(-1);
    camera->setProjectionResizePolicy(osg::Camera::FIXED);

    m_nextFrame.setSingleShot(true);
    m_nextFrame.setInterval(PagingFrameMs);
    connect(&m_nextFrame, &QTimer::timeout, this, [this] { update(); });
}

ViewWindow::~ViewWindow()
{
    shutdown();
}

bool ViewWindow::ensureInitialized()
{
    if (m_shutDown || isInitialized())
        return !m_shutDown;
    if (width() <= 1 || height() <= 1)
        resize(UnshownSize);
    create();
    // Qt makes the context at the first resize event, which a hidden window never gets.
    QResizeEvent event(size(), size());
    QCoreApplication::sendEvent(this, &event);
    doneCurrent();
    return isInitialized();
}

QImage ViewWindow::captureImage()
{
    if (!ensureInitialized())
        return {};
    makeCurrent();
    m_firstDraws->admitAll();
    paintGL();
    QImage image(deviceSize(), QImage::Format_RGBA8888);
    context()->functions()->glReadPixels(0, 0, image.width(), image.height(), GL_RGBA,
                                         GL_UNSIGNED_BYTE, image.bits());
    doneCurrent();
    return image.mirrored();
}

void ViewWindow::shutdown()
{
    if (m_shutDown)
        return;
    m_shutDown = true;
    m_nextFrame.stop();
    aboutToShutDown();

    m_viewer->setDone(true);
    if (osgDB::DatabasePager* pager = m_viewer->getDatabasePager())
        pager->cancel();
    if (m_graphicsWindow) {
        makeCurrent();
        m_viewer->getCamera()->releaseGLObjects(m_graphicsWindow->getState());
        m_graphicsWindow->close();
    }
    m_viewer = nullptr;
    m_graphicsWindow = nullptr;
    doneCurrent();
    afterShutDown();
}

osgGA::EventQueue* ViewWindow::eventQueue() const
{
    return m_graphicsWindow ? m_graphicsWindow->getEventQueue() : nullptr;
}

QSize ViewWindow::deviceSize() const
{
    return (size() * devicePixelRatio()).expandedTo({1, 1});
}

void ViewWindow::usePerspective()
{
    m_perspective = true;
    m_viewer->getCamera()->setNearFarRatio(0.00001);
    fitPerspective();
}

bool ViewWindow::event(QEvent* event)
{
    // An exposure can wait behind the close, which takes the native window. Qt would still draw.
    if (event->type() == QEvent::Paint && !handle())
        return true;
    return QOpenGLWindow::event(event);
}

void ViewWindow::initializeGL()
{
    if (m_shutDown || isInitialized() || !isValid())
        return;
    createGraphicsWindow();
    initializeView();
    fitViewport();
    emit initialized();
}

void ViewWindow::resizeGL(int, int)
{
    if (!m_shutDown && isInitialized())
        fitViewport();
}

void ViewWindow::paintGL()
{
    if (m_shutDown || !isInitialized())
        return;
    fitViewport();
    beforeFrame();
    m_graphicsWindow->setDefaultFboId(0);
    SendOnlyWhatIsDrawn(*m_viewer->getCamera());
    m_firstDraws->beginFrame(*m_graphicsWindow->getState());
    m_viewer->frame();
    const bool isIncomplete = m_firstDraws->endFrame();
    osg::State& state = *m_graphicsWindow->getState();
    // It knows what it drew last by its address, where the next frame may have something else.
    state.disableAllVertexArrays();
    // By itself it frees a few buffers a frame, and so none once the picture rests.
    osg::flushAllDeletedGLObjects(state.getContextID());
    afterFrame();
    // Tiles that were read meanwhile join the scene only in a frame. The viewer's own
    // `checkNeedToDoFrame` won't do: it holds for ever once a model has an update callback.
    const osgDB::DatabasePager& pager = *m_viewer->getDatabasePager();
    const bool areTilesComing = pager.getRequestsInProgress() || pager.requiresUpdateSceneGraph();
    if (std::exchange(m_areTilesComing, areTilesComing) && !areTilesComing)
        QTimer::singleShot(0, this, [this] {
            if (!m_shutDown)
                emit modelTilesArrived();
        });
    if (isIncomplete || areTilesComing || m_viewer->getRequestRedraw() ||
        m_viewer->getRequestContinousUpdate() || m_viewer->checkEvents())
        m_nextFrame.start();
}

void ViewWindow::createGraphicsWindow()
{
    osg::DisplaySettings::instance()->setGLContextVersion("3.3");
    osg::ref_ptr traits = new osg::GraphicsContext::Traits(osg::DisplaySettings::instance());
    traits->width = deviceSize().width();
    traits->height = deviceSize().height();
    traits->doubleBuffer = true;
    m_graphicsWindow = new osgViewer::GraphicsWindowEmbedded(traits);

    osg::State* state = m_graphicsWindow->getState();
    AssignOwnContextId(*state);
    state->setUseVertexAttributeAliasing(true);
    state->setUseModelViewAndProjectionUniforms(true);
    m_viewer->getCamera()->setGraphicsContext(m_graphicsWindow);
    eventQueue()->syncWindowRectangleWithGraphicsContext();
}

void ViewWindow::fitViewport()
{
    const QSize pixels = deviceSize();
    if (pixels == m_viewportSize)
        return;
    m_viewportSize = pixels;
    m_graphicsWindow->resized(0, 0, pixels.width(), pixels.height());
    eventQueue()->windowResize(0, 0, pixels.width(), pixels.height());
    m_viewer->getCamera()->setViewport(0, 0, pixels.width(), pixels.height());
    if (m_perspective)
        fitPerspective();
    viewResized();
}

void ViewWindow::fitPerspective()
{
    const QSizeF pixels = deviceSize();
    m_viewer->getCamera()->setProjectionMatrixAsPerspective(30, pixels.width() / pixels.height(), 1,
                                                            1e8);
}

void ViewWindow::forwardMouseEvent(QEvent::Type type, QPointF position, Qt::MouseButton button)
{
    osgGA::EventQueue* queue = eventQueue();
    if (!queue)
        return;
    const auto x = float(position.x() * devicePixelRatio());
    const auto y = float(deviceSize().height() - position.y() * devicePixelRatio());
    const int number = button == Qt::LeftButton ? 1 : button == Qt::MiddleButton ? 2 : 0;
    if (type == QEvent::MouseMove)
        queue->mouseMotion(x, y);
    else if (number && type == QEvent::MouseButtonPress)
        queue->mouseButtonPress(x, y, number);
    else if (number)
        queue->mouseButtonRelease(x, y, number);
    update();
}

void ViewWindow::forwardWheelEvent(const QWheelEvent& event)
{
    forwardMouseEvent(QEvent::MouseMove, event.position());
    if (const int delta = event.angleDelta().y(); delta != 0 && eventQueue())
        eventQueue()->mouseScroll2D(0, float(delta));
}

} // namespace Terrolan
