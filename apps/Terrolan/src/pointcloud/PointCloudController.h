#pragma once

#include "jobs/BackgroundJob.h"
#include "pointcloud/PointCloudLayer.h"
#include "view/ViewKind.h"

#include <QElapsedTimer>
#include <QPointF>

#include <map>
#include <optional>

class QWindow;

namespace Terrolan {

class OsgPlanarWidget;
class Projected3DWidget;
struct WorkbenchContext;

/// The workbench's point clouds: at most one in the planar view, any number in the projected view,
/// all with one colour mode and one point size. It loads them, one at a time, and lets their
/// detail follow the cameras. A failed load changes nothing.
class PointCloudController : public QObject {
    Q_OBJECT

public:
    using Layers = std::map<LayerId, std::shared_ptr<PointCloudLayer>>;

    explicit PointCloudController(WorkbenchContext& context);

    /// Null when there is none.
    PointCloudLayer* planarCloud() const { return m_planar.get(); }
    /// By id, hidden ones included.
    const Layers& projectedPointClouds() const { return m_projected; }
    /// The clouds that a view shows, by id.
    std::vector<std::shared_ptr<PointCloudLayer>> visibleLayers(ViewKind view) const;

    /// A `JqAlgorithm::PointColorMode`.
    int colorMode() const { return m_colorMode; }
    /// In pixels, 1 to 10.
    double pointSize() const { return m_pointSize; }

    /// Opens one .jlas, or reads LAS and LAZ files into memory. Files that the view shows already
    /// are read again only if they have changed. True when it has started.
    bool load(const QStringList& paths, ViewKind view);
    bool isLoading() const { return m_load.isRunning(); }

    /// Hands the view's camera to its clouds. Needed only after moving a camera without telling
    /// the view area.
    void schedulePlanarPointCloudUpdate();
    void scheduleProjectedPointCloudUpdate();
    /// For snapping in the projected view, before the pick: the same, but only after 600 ms and
    /// more than 32 pixels from the last time.
    void refreshFocusDetail(QPointF position);
    /// Hands the layers to the projected view as they are now.
    void refreshProjectedPointCloudLayers();
    void stopProjectedPointCloudStreams();

signals:
    /// A cloud has come or gone, or has been shown or hidden.
    void layersChanged();
    /// A load begins, or a cloud of the profile's view is about to be hidden or removed.
    void profileExitRequested();
    void colorModeChanged(int mode);
    void pointSizeChanged(double size);

private:
    // PointCloudLoading.cpp
    void selectPointCloudFiles(ViewKind view);
    void reportFailedLoad(const QString& error);
    QStringList existingFiles(const QStringList& paths);

    void adopt(PointCloudLayer& layer);
    void addLayer(const std::shared_ptr<PointCloudLayer>& layer);
    void showPlanarCloud(const std::shared_ptr<PointCloudLayer>& layer);
    void clearPlanarCloud();
    void appendProjectedLayer(const std::shared_ptr<PointCloudLayer>& layer);
    std::shared_ptr<PointCloudLayer> findLayer(const LayerId& id) const;
    bool setLayerVisible(const LayerId& id, bool visible);
    bool removeLayer(const LayerId& id);
    bool zoomToLayer(const LayerId& id, const QString& label);
    void zoomTo(ViewKind view, const JqDomain::PointCloudBounds& bounds);
    void forgetHover(const LayerId& id);
    void leaveProfileOf(ViewKind view);
    void refreshPlanarOverlay();
    void followCamera(const PointCloudLayer& layer, const osg::Matrixd& viewProjection,
                      const QWindow& view) const;
    void applyPointCloudColorMode(int mode);
    void changePointSize(int step);
    void applyPointSize();

    WorkbenchContext& m_context;
    OsgPlanarWidget& m_planarView;
    Projected3DWidget& m_projectedView;
    std::shared_ptr<PointCloudLayer> m_planar;
    Layers m_projected;
    std::uint16_t m_nextColorIndex = 0;
    int m_colorMode = JqAlgorithm::TrueColor;
    double m_pointSize = 2;
    std::optional<QPointF> m_focusPosition;
    QElapsedTimer m_sinceFocus;
    JqShared::BackgroundJob m_load;
};

} // namespace Terrolan
