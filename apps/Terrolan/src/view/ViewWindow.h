#pragma once

#include <QImage>
#include <QOpenGLWindow>
#include <QTimer>
#include <osgViewer/Viewer>

#include <memory>

namespace Terrolan {

class FirstDraws;

/// Ids for OpenSceneGraph's graphics contexts: 0, 1, 2 ..., never handed out twice, so that
/// objects shared between views can't meet the GL names of a window that has gone.
unsigned int NextOsgContextId();

/// The base of every view: an OpenGL 3.3 window in which an OpenSceneGraph viewer draws on demand
/// (`update()`), and again by itself while paged tiles are on their way. GUI thread only.
///
/// A view sets scene, manipulator and clear colour on `viewer()`, at any time, and overrides the
/// hooks that it needs. If it overrides `aboutToShutDown`, its destructor calls `shutdown()`.
///
/// What is drawn here must keep to these rules:
/// - Every geometry needs a program, or it comes out in one flat colour. Shaders read `osg_Vertex`,
///   `osg_Color`, `osg_MultiTexCoord0` and `osg_ModelViewProjectionMatrix`. osgText brings its own.
/// - Windows may share nodes, but not their root: they would share one tile pager.
/// - A transform to map coordinates needs `WidenBoundForMapCoordinates`, or small things vanish.
/// - A colour array of bytes needs `setNormalize(true)`, or it is drawn white.
/// - Leave the shader hint of `osg::DisplaySettings` alone: with `SHADER_GL3` labels vanish.
class ViewWindow : public QOpenGLWindow {
    Q_OBJECT

public:
    explicit ViewWindow(QWindow* parent = nullptr);
    ~ViewWindow() override;

    /// Makes the GL context, also for a window that was never shown. Give such a window its size
    /// first: its buffer doesn't grow while it is hidden. False without OpenGL or after shutdown.
    bool ensureInitialized();
    bool isInitialized() const { return m_graphicsWindow.valid(); }

    /// Draws a frame and gives it as RGBA in device pixels, top row first. Null without OpenGL or
    /// after shutdown. `QWidget::grab` doesn't see these windows.
    QImage captureImage();

    /// Stops drawing for good and releases the viewer with its GL objects. May be called again.
    void shutdown();
    bool isShutDown() const { return m_shutDown; }

    /// Single-threaded; there from construction until shutdown, then null.
    osgViewer::Viewer* viewer() const { return m_viewer.get(); }

    /// Where input for the viewer's manipulator goes. Null unless initialised.
    osgGA::EventQueue* eventQueue() const;

    /// The window's size in device pixels, at least 1 x 1.
    QSize deviceSize() const;

signals:
    /// Once, with the context current, after `initializeView`.
    void initialized();
    /// From the event loop when finer tiles of models are in the scene, with other heights; once
    /// for all that come together.
    void modelTilesArrived();

protected:
    /// From now on the camera keeps a perspective that fits the window: 30° high, near 1, far 1e8.
    void usePerspective();

    /// To the viewer's manipulator, with y counted from the bottom; left and middle button only.
    /// A scrolling event carries the wheel's delta, for `WheelZoomFactor`.
    void forwardMouseEvent(QEvent::Type type, QPointF position,
                           Qt::MouseButton button = Qt::NoButton);
    void forwardWheelEvent(const QWheelEvent& event);

    /// Once, when the GL context has been made.
    virtual void initializeView() {}
    /// The viewport has got the size `deviceSize()`; also called before the first frame.
    virtual void viewResized() {}
    virtual void beforeFrame() {}
    virtual void afterFrame() {}
    /// Once, while the viewer is still there: stop timers, cancel and wait for threads.
    virtual void aboutToShutDown() {}
    /// Once, when the viewer and the GL objects of its scene have gone.
    virtual void afterShutDown() {}

    bool event(QEvent* event) override;
    void initializeGL() final;
    void resizeGL(int width, int height) final;
    void paintGL() final;

private:
    void createGraphicsWindow();
    void fitViewport();
    void fitPerspective();

    osg::ref_ptr<osgViewer::Viewer> m_viewer;
    osg::ref_ptr<osgViewer::GraphicsWindowEmbedded> m_graphicsWindow;
    QTimer m_nextFrame;
    std::unique_ptr<FirstDraws> m_firstDraws;
    QSize m_viewportSize;
    bool m_perspective = false;
    bool m_areTilesComing = false;
    bool m_shutDown = false;
};

} // namespace Terrolan
