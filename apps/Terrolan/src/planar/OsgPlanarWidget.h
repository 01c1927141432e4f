#pragma once

#include "planar/OsgPlanarManipulator.h"
#include "planar/PlanarScene.h"
#include "view/ViewWindow.h"

#include <QMouseEvent>

namespace Terrolan {

/// The planar map view. Any mouse button pans and the wheel zooms; every moment its raster layers
/// read what it shows by then, in the background.
class OsgPlanarWidget : public ViewWindow {
    Q_OBJECT

public:
    explicit OsgPlanarWidget(QWindow* parent = nullptr);
    ~OsgPlanarWidget() override;

    /// There until the window is destroyed. Call `update()` after changing it.
    PlanarScene& scene() { return m_scene; }

    MapExtent visibleExtent() const;
    /// East and north under a position in logical pixels; nothing while the window has no size.
    std::optional<osg::Vec2d> screenToMap(const QPointF& position) const;

    /// Shows all of it, with a margin. These four call no callback.
    void zoomToExtent(const MapExtent& extent);
    /// The same, and until the view is moved it stays fitted when the window's size changes, as
    /// it does when a hidden view comes to the front.
    void fitExtent(const MapExtent& extent);
    /// Fits all rasters and models, if there are any.
    void zoomToFullExtent();
    /// In the middle of the view, at the scale of a view that shows it over so many pixels.
    void centerOnExtent(const MapExtent& extent, int pixels);

    void setCoordinateGridVisible(bool visible);
    /// Has the raster layers read for the present view, now.
    void refreshImageLayers();

    /// On every mouse move.
    void setCursorMovedCallback(std::function<void(double east, double north)> callback);
    /// After the user has panned or zoomed.
    void setViewChangedCallback(std::function<void()> callback);

protected:
    void initializeView() override;
    void viewResized() override;
    void beforeFrame() override;
    void aboutToShutDown() override;

    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    MapViewport mapViewport() const;
    bool forwardMouseEvent(const QSinglePointEvent& event, osgGA::GUIEventAdapter::EventType type,
                           float wheelDelta = 0);
    void moveCamera(const std::function<void()>& move);
    void onSizeChanged();
    void onViewMoved();
    void refineSoon();
    void pollReads();
    void keepPolling();

    PlanarScene m_scene;
    osg::ref_ptr<OsgPlanarManipulator> m_manipulator = new OsgPlanarManipulator;
    std::function<void(double, double)> m_cursorMovedCallback;
    std::function<void()> m_viewChangedCallback;
    std::optional<MapExtent> m_fittedExtent;
    QTimer m_refineTimer;
    QTimer m_pollTimer;
};

} // namespace Terrolan
