#include "pointcloud/PointCloudController.h"

#include "layers/LayerPaths.h"
#include "planar/OsgPlanarWidget.h"
#include "pointcloud/PointCloudBulk.h"
#include "pointcloud/PointCloudVisibleSnapshot.h"
#include "projected/Projected3DWidget.h"
#include "projected/ProjectedPointClouds.h"
#include "raster/PlanarZoom.h"
#include "shell/WorkbenchContext.h"

#include <utility>

namespace Terrolan {

using enum ViewKind;

namespace {

void SetColorMode(const PointCloudLayer& layer, int mode)
{
    layer.data().setColorMode(mode);
    if (layer.blockStream)
        layer.blockStream->setColorMode(mode);
}

/// As by intensity, when the file holds none.
bool LooksBlack(const std::shared_ptr<PointCloudLayer>& layer)
{
    return std::ranges::all_of(layer->data().overviewColors()->asVector(),
                               [](const osg::Vec3& color) { return color.length() < 0.08f; });
}

void StopStream(const PointCloudLayer& layer)
{
    if (layer.blockStream)
        layer.blockStream->cancel();
}

} // namespace

PointCloudController::PointCloudController(WorkbenchContext& context)
    : m_context(context), m_planarView(context.views.view<OsgPlanarWidget>()),
      m_projectedView(context.views.view<Projected3DWidget>())
{
    CommandTable& commands = context.commands;
    commands.bind(Command::LoadPointCloudToPlanar, [this] { selectPointCloudFiles(Planar); });
    commands.bind(Command::LoadPointCloudToProjected, [this] { selectPointCloudFiles(Projected); });
    commands.bind(Command::IncreasePointSize, [this] { changePointSize(+1); });
    commands.bind(Command::DecreasePointSize, [this] { changePointSize(-1); });
    commands.bindColorMode([this](int mode) { applyPointCloudColorMode(mode); });

    context.layers.addFamily({
        .owns =
            [](const LayerId& id) {
                return id.kind == LayerKind::Jlas || id.kind == LayerKind::Las;
            },
        .show = std::bind_front(&PointCloudController::setLayerVisible, this),
        .remove = std::bind_front(&PointCloudController::removeLayer, this),
        .zoom = std::bind_front(&PointCloudController::zoomToLayer, this),
        .system =
            [this](const LayerId& id) {
                const auto layer = findLayer(id);
                return layer ? layer->system : "";
            },
    });

    connect(&context.views, &ViewArea::cameraChanged, this, [this](ViewKind view) {
        if (view == Planar)
            schedulePlanarPointCloudUpdate();
        else if (view == Projected)
            scheduleProjectedPointCloudUpdate();
    });
    connect(&context.views, &ViewArea::sizeChanged, this, [this] {
        schedulePlanarPointCloudUpdate();
        scheduleProjectedPointCloudUpdate();
    });

    context.shutdown.addJob(ShutdownJob::CloudLoad, m_load);
    context.shutdown.addStep(ShutdownStep::StopTimers, [this] {
        stopProjectedPointCloudStreams();
        if (m_planar)
            StopStream(*m_planar);
    });
    context.shutdown.addStep(ShutdownStep::ClearLayers, [this] {
        for (const auto& [id, layer] : m_projected)
            m_projectedView.clouds().removePointCloudLayer(id);
    });
    context.shutdown.addStep(ShutdownStep::ReleasePointClouds, [this] {
        m_projected.clear();
        clearPlanarCloud();
    });
}

std::vector<std::shared_ptr<PointCloudLayer>>
PointCloudController::visibleLayers(ViewKind view) const
{
    std::vector<std::shared_ptr<PointCloudLayer>> layers;
    if (view == Planar && m_planar && m_planar->visible)
        layers.push_back(m_planar);
    if (view == Projected)
        for (const auto& [id, layer] : m_projected)
            if (layer->visible)
                layers.push_back(layer);
    return layers;
}

void PointCloudController::schedulePlanarPointCloudUpdate()
{
    const auto [west, east, south, north] = m_planarView.visibleExtent();
    if (m_planar && !m_context.shutdown.isShuttingDown() && IsValidBox({west, east, south, north}))
        followCamera(*m_planar, osg::Matrixd::ortho(west, east, south, north, -1e8, 1e8),
                     m_planarView);
}

void PointCloudController::scheduleProjectedPointCloudUpdate()
{
    if (m_context.shutdown.isShuttingDown())
        return;
    for (const auto& [id, layer] : m_projected)
        followCamera(*layer, m_projectedView.viewProjectionMatrix(), m_projectedView);
}

void PointCloudController::followCamera(const PointCloudLayer& layer,
                                        const osg::Matrixd& viewProjection,
                                        const QWindow& view) const
{
    const double scale = m_context.views.dualViewDensityScale(view.width());
    // Dots of a single pixel leave gaps where larger ones overlap.
    if (layer.directData)
        layer.directData->setResidentDensityScale(m_pointSize < 2 ? 1.6 * scale : scale);
    else if (layer.visible)
        layer.blockStream->update(viewProjection, view.width(), view.height(), scale);
}

void PointCloudController::refreshFocusDetail(QPointF position)
{
    if (m_focusPosition &&
        (!m_sinceFocus.hasExpired(600) || (position - *m_focusPosition).manhattanLength() <= 32))
        return;
    m_focusPosition = position;
    m_sinceFocus.start();
    scheduleProjectedPointCloudUpdate();
}

void PointCloudController::refreshProjectedPointCloudLayers()
{
    ProjectedPointClouds& clouds = m_projectedView.clouds();
    for (const auto& [id, layer] : m_projected) {
        const PointDisplayArrays& data = layer->data();
        clouds.setPointCloudLayer(id, layer->origin(), data.overviewPositions(),
                                  data.overviewColors(), layer->visible);
        clouds.setPointCloudLayerNode(id, layer->rootNode(), !layer->blockStream);
    }
    clouds.setPointCloudVisible(!visibleLayers(Projected).empty());
    m_projectedView.update();
}

void PointCloudController::stopProjectedPointCloudStreams()
{
    for (const auto& [id, layer] : m_projected)
        StopStream(*layer);
}

/// Gives a new layer the colour mode and, if it is a package, its stream.
void PointCloudController::adopt(PointCloudLayer& layer)
{
    if (layer.packageData) {
        layer.blockStream = std::make_shared<JqcBlockStream>(layer.packageData->info(),
                                                             layer.data().coloring().whiteIntensity,
                                                             layer.packageData->rootPoints());
        // The stream's root is part of the scene, so a change only needs a frame.
        layer.blockStream->setChangedCallback([this, view = layer.id.view,
                                               stream = layer.blockStream.get(), name = layer.name,
                                               reported = false]() mutable {
            m_context.views.window(view)->update();
            if (!stream->lastError().isEmpty() && !std::exchange(reported, true))
                m_context.messages.report(QString("点云 %1 有数据块未能读取，显示不完整：%2")
                                              .arg(name, stream->lastError()));
        });
    }
    SetColorMode(layer, m_colorMode);
}

void PointCloudController::addLayer(const std::shared_ptr<PointCloudLayer>& layer)
{
    const ViewKind view = layer->id.view;
    adopt(*layer);
    if (view == Planar)
        showPlanarCloud(layer);
    else
        appendProjectedLayer(layer);
    m_context.layers.addLayer(layer->id, layer->name);

    const JqDomain::PointCloudBounds own = BulkOf(layer->data());
    JqDomain::PointCloudBounds all = own;
    for (const auto& other : visibleLayers(view))
        all.Include(BulkOf(other->data()));
    zoomTo(view, IsSpeckIn(all.Range(), own.Range()) ? own : all);
    emit layersChanged();
}

void PointCloudController::showPlanarCloud(const std::shared_ptr<PointCloudLayer>& layer)
{
    if (m_planar) {
        const LayerId oldId = m_planar->id;
        forgetHover(oldId);
        clearPlanarCloud();
        m_context.layers.dropLayerItem(oldId);
    }
    m_planar = layer;
    refreshPlanarOverlay();
}

void PointCloudController::clearPlanarCloud()
{
    if (!m_planar)
        return;
    StopStream(*m_planar);
    m_planarView.scene().points().clearLoadedPointCloudOverlay();
    m_planarView.update();
    m_planar.reset();
}

void PointCloudController::appendProjectedLayer(const std::shared_ptr<PointCloudLayer>& layer)
{
    std::shared_ptr<PointCloudLayer>& place = m_projected[layer->id];
    if (place) { // from before the file was corrected
        forgetHover(place->id);
        StopStream(*place);
    }
    layer->colorIndex = place ? place->colorIndex : m_nextColorIndex++;
    place = layer;
    refreshProjectedPointCloudLayers();
}

std::shared_ptr<PointCloudLayer> PointCloudController::findLayer(const LayerId& id) const
{
    if (m_planar && m_planar->id == id)
        return m_planar;
    const auto found = m_projected.find(id);
    return found == m_projected.end() ? nullptr : found->second;
}

bool PointCloudController::setLayerVisible(const LayerId& id, bool visible)
{
    const auto layer = findLayer(id);
    if (!layer)
        return false;
    if (!visible) {
        leaveProfileOf(id.view);
        StopStream(*layer);
    }
    layer->visible = visible;
    if (id.view == Planar) {
        refreshPlanarOverlay();
        schedulePlanarPointCloudUpdate();
    } else {
        refreshProjectedPointCloudLayers();
        scheduleProjectedPointCloudUpdate();
    }
    emit layersChanged();
    return true;
}

bool PointCloudController::removeLayer(const LayerId& id)
{
    const auto layer = findLayer(id); // `id` may be its own
    if (!layer)
        return false;
    leaveProfileOf(id.view);
    if (id.view == Planar) {
        clearPlanarCloud();
    } else {
        StopStream(*layer);
        m_projectedView.clouds().removePointCloudLayer(id);
        m_projected.erase(id);
        refreshProjectedPointCloudLayers();
    }
    emit layersChanged();
    m_context.messages.report("已删除点云图层");
    return true;
}

bool PointCloudController::zoomToLayer(const LayerId& id, const QString& label)
{
    const auto layer = findLayer(id);
    if (!layer)
        return false;
    zoomTo(id.view, BulkOf(layer->data()));
    m_context.messages.appendLog(
        QString(id.view == Planar ? "已缩放至平面点云：%1" : "已缩放至图层位置：%1").arg(label));
    return true;
}

void PointCloudController::zoomTo(ViewKind view, const JqDomain::PointCloudBounds& bounds)
{
    m_context.views.bringToFront(view);
    if (view == Planar)
        m_planarView.fitExtent(bounds.Range());
    else
        m_projectedView.zoomToBounds(
            {bounds.minX, bounds.minY, bounds.minZ, bounds.maxX, bounds.maxY, bounds.maxZ});
    m_context.views.reportCameraMoved(view);
}

void PointCloudController::forgetHover(const LayerId& id)
{
    if (m_context.input.pickedLayerId() == id)
        m_context.input.clearPointCloudHover();
}

void PointCloudController::leaveProfileOf(ViewKind view)
{
    if (m_context.views.profileView() == view)
        emit profileExitRequested();
}

void PointCloudController::refreshPlanarOverlay()
{
    if (!m_planar)
        return;
    // A package's view arrays fill the picture wherever its blocks haven't come yet.
    const PointCloudData* package = m_planar->packageData.get();
    PlanarPointOverlay& overlay = m_planarView.scene().points();
    overlay.setLoadedPointCloud(m_planar->rootNode(), m_planar->origin(),
                                package ? package->viewPositions() : nullptr,
                                package ? package->viewColors() : nullptr);
    overlay.setLoadedPointCloudOverlayVisible(m_planar->visible);
    m_planarView.update();
}

void PointCloudController::applyPointCloudColorMode(int mode)
{
    if (std::exchange(m_colorMode, mode) == mode)
        return;
    for (const auto& [id, layer] : m_projected)
        SetColorMode(*layer, mode);
    if (m_planar)
        SetColorMode(*m_planar, mode);
    refreshProjectedPointCloudLayers();
    refreshPlanarOverlay();
    if (std::ranges::any_of(visibleLayers(Planar), LooksBlack) ||
        std::ranges::any_of(visibleLayers(Projected), LooksBlack))
        m_context.messages.showStatus("有点云在此着色方式下接近全黑，请改用其他着色方式");
    emit colorModeChanged(mode);
}

void PointCloudController::changePointSize(int step)
{
    m_pointSize = std::clamp(m_pointSize + step, 1.0, 10.0);
    applyPointSize();
    m_context.messages.showStatus(QString("点大小：%1 px").arg(m_pointSize, 0, 'f', 0));
}

void PointCloudController::applyPointSize()
{
    schedulePlanarPointCloudUpdate();
    scheduleProjectedPointCloudUpdate();
    m_planarView.scene().points().setLoadedPointCloudPointSize(float(m_pointSize));
    m_planarView.update();
    m_projectedView.clouds().setPointSize(float(m_pointSize));
    m_projectedView.update();
    emit pointSizeChanged(m_pointSize);
}

} // namespace Terrolan
