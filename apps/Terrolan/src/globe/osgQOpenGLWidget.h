#pragma once

#include "MapNode.h"
#include "camera/EarthManipulator.h"
#include "globe/GlobeOverlay.h"
#include "view/ViewWindow.h"

#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QInputEvent>

namespace Terrolan {

struct GlobeCursor {
    /// All zero when the cursor isn't on the globe.
    Globe::GeoPoint position;
    double eyeHeight = 0;
    bool valid = false;
};

/// The globe's window. It draws every 16 ms for a while after input or loading. Then it rests:
/// every 80 ms it looks whether anything has changed, and draws only then. Points are in the
/// logical pixels of Qt's mouse events.
class osgQOpenGLWidget : public ViewWindow {
    Q_OBJECT

public:
    explicit osgQOpenGLWidget(QWindow* parent = nullptr);
    ~osgQOpenGLWidget() override;

    /// With what is drawn on the map. Null detaches. Ignored after the shutdown.
    void setMapNode(Globe::MapNode* mapNode, const GlobeOverlay* overlay);
    Globe::MapNode* mapNode() const { return m_mapNode; }
    /// The viewer's; null until it has got one and after the shutdown.
    Globe::EarthManipulator* manipulator() const;
    /// "ObliqueDatasetsRoot". Models go here, each under a `Globe::GeoTransform`, in a group that
    /// is named after the dataset's path. They are picked like the ground.
    osg::Group& modelRoot() const { return *m_modelRoot; }

    void setClearColor(const osg::Vec4f& color);
    /// Called on every mouse move, and up to five times a second while camera or ground change
    /// under a resting mouse.
    void setCursorCallback(std::function<void(const GlobeCursor&)> callback);

    /// The ground or model at a point, as last drawn. Nothing for the sky.
    std::optional<Globe::GeoPoint> pickGeoPoint(QPointF point) const;
    /// Around the ground at nine points of the window; invalid when none is on the globe.
    Globe::GeoExtent visibleGeoExtent() const;

    /// Smoothed; 0 until the second frame.
    int framesPerSecond() const { return qRound(m_smoothedFps); }
    int frameIntervalMs() const { return m_frameTimer.interval(); }

signals:
    /// Any input but a mouse move without a button.
    void navigationActivity();

protected:
    void initializeView() override;
    void afterFrame() override;
    void aboutToShutDown() override;
    void afterShutDown() override;

    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    void updateScene();
    /// The one place that knows whether the next frame would show anything new. Models alone need
    /// an `update()`.
    bool isFrameDue() const;
    void hurryFor(int ms);
    void setFrameInterval(int ms);
    void notifyActivity();
    osgGA::EventQueue* queueFor(const QInputEvent& event) const;
    void updateCursorGeoPosition();

    osg::ref_ptr<osg::Group> m_sceneRoot = new osg::Group;
    osg::ref_ptr<osg::Group> m_modelRoot = new osg::Group;
    osg::ref_ptr<Globe::MapNode> m_mapNode;
    osg::ref_ptr<const GlobeOverlay> m_overlay;
    std::function<void(const GlobeCursor&)> m_cursorCallback;
    std::optional<QPointF> m_pointer;
    /// What decides on the place under the pointer: camera, window size and heights.
    std::tuple<osg::Matrixd, QSize, unsigned> m_cursorBasis;
    bool m_cursorOutdated = false;
    QDeadlineTimer m_cursorRest;
    QTimer m_frameTimer;
    QDeadlineTimer m_fastFrames;
    QElapsedTimer m_sinceFrame;
    double m_smoothedFps = 0;
    std::optional<unsigned> m_lastTerrainChange;
};

} // namespace Terrolan
