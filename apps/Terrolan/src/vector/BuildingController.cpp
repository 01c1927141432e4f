#include "vector/BuildingController.h"

#include "forms/Choosers.h"
#include "layers/LayerPaths.h"
#include "layers/LayerTreeWidget.h"
#include "planar/OsgPlanarWidget.h"
#include "raster/PlanarRasterController.h"
#include "shell/WithNote.h"
#include "shell/WorkbenchContext.h"
#include "text/Utf8.h"
#include "vector/BuildingDxfWriter.h"
#include "vector/BuildingExtractionService.h"
#include "vector/MapSystem.h"
#include "vector/PolylineGeometry.h"
#include "vector/VectorBounds.h"
#include "vector/VectorShapes.h"

#include <QDoubleSpinBox>
#include <QMainWindow>

namespace Terrolan {

using namespace JqDomain;

namespace {

bool CoversTwoByTwoPixels(JqAlgorithm::PolylineView polygon, const OsgPlanarImageLayer* dsm)
{
    const double side = std::max(0.01, dsm ? 2 * dsm->fullResolution().pixelSize() : 0);
    osg::BoundingBoxd box;
    ExpandBounds(box, polygon);
    return box.xMax() - box.xMin() >= side && box.yMax() - box.yMin() >= side &&
           JqAlgorithm::PolygonArea(polygon) >= side * side;
}

/// Not its extent, which is larger than a turned raster.
Polyline CornersOf(const RasterLevel& raster)
{
    Polyline corners;
    for (const auto& [column, row] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}}) {
        const auto [x, y] =
            ApplyGeoTransform(raster.place(), column * raster.width, row * raster.height);
        corners.emplace_back(x, y, 0);
    }
    return corners;
}

Polyline AtHeightZero(JqAlgorithm::PolylineView vertices)
{
    Polyline line = ToOverlayLine(vertices);
    for (osg::Vec3d& vertex : line)
        vertex.z() = 0;
    return line;
}

BuildingExtractionResult Extract(const BuildingExtractionRequest& request,
                                 const JqShared::JobControl& control)
{
    return DeVozService::BuildingExtractionService::Extract(
        request,
        [&](const BuildingExtractionProgress& step) {
            control.progress(step.percent, step.message);
        },
        control.canceled);
}

} // namespace

BuildingController::BuildingController(WorkbenchContext& context, PlanarRasterController& rasters)
    : m_context(context), m_rasters(rasters), m_view(context.views.view<OsgPlanarWidget>())
{
    CommandTable& commands = context.commands;
    commands.bind(Command::BuildingSelect, [this] { beginBuildingPolygonSelection(); });
    commands.bind(Command::BuildingExtract, [this] { startFullDsmBuildingExtraction(); });
    commands.bind(Command::BuildingCancel, [this] { cancelBuildingExtraction(); });
    commands.bind(Command::BuildingExportDxf, [this] { exportBuildingExtractionDxf(); });
    updateBuildingActions();

    LayerFamily family;
    family.owns = [](const LayerId& id) { return id.kind == LayerKind::Buildings; };
    family.show = [this](const LayerId&, bool visible) { return setResultVisible(visible); };
    family.remove = [this](const LayerId&) { return removeResult(); };
    family.isUnsaved = [this](const LayerId&) { return isUnsaved(); };
    family.zoom = [this](const LayerId&, const QString& label) {
        return zoomToBuildingExtractionResult(label);
    };
    context.layers.addFamily(std::move(family));

    ViewTool tool;
    tool.handle = std::bind_front(&BuildingController::handle, this);
    tool.blocksPicking = [this] { return m_selection.has_value(); };
    context.input.addTool(ToolRule::BuildingPolygon, std::move(tool));

    context.shutdown.addJob(ShutdownJob::BuildingExtraction, m_job);
    context.unsaved.add([this] { return isUnsaved() ? QString("提取的建筑物与围墙") : QString(); });
    connect(&m_job, &JqShared::BackgroundJob::progressChanged, this,
            [this](int percent, const QString& text) {
                m_percent = percent;
                m_context.messages.showProgress(percent, m_cancelRequested ? QString() : text);
            });
}

void BuildingController::updateBuildingActions()
{
    const bool busy = isRunning() || m_selection;
    CommandTable& commands = m_context.commands;
    commands.setEnabled(Command::BuildingSelect, !busy);
    commands.setEnabled(Command::BuildingExtract, !busy);
    commands.setEnabled(Command::BuildingCancel, busy && !m_cancelRequested);
    commands.setEnabled(Command::BuildingExportDxf, !busy && hasResult());
    const auto [height, area, tolerance] = commands.buildingBoxes();
    for (QDoubleSpinBox* box : {height, area, tolerance})
        box->setEnabled(!busy);
}

std::optional<LayerId> BuildingController::findDsm(const QString& logLineWithout)
{
    auto id = m_context.layers.resolveActiveLayerSource();
    if (!id) {
        m_context.messages.showStatus("请先加载 DSM；存在多个 DSM 时请在图层树中选中目标图层");
        m_context.messages.appendLog(logLineWithout);
    }
    return id;
}

void BuildingController::beginBuildingPolygonSelection()
{
    Messages& messages = m_context.messages;
    if (m_context.views.isDualView())
        return messages.showStatus("请先退出二三维同步视图，再进行建筑物框选提取");
    if (m_context.views.profileView() == ViewKind::Projected) // the planar view can't come up
        return messages.showStatus("请先关闭点云剖面，再进行建筑物框选提取");
    const auto dsm = findDsm("建筑物提取未启动：没有唯一可用的平面 DSM 图层。");
    if (!dsm)
        return;
    if (m_context.input.isToolActive(ToolRule::ConstraintLines)) // Escape would mean its line
        m_context.commands.action(Command::FinishLine).trigger();
    m_context.views.setCurrentView(ViewKind::Planar);
    m_selection = PolygonSelection{*dsm, {}};
    m_view.setCursor(Qt::CrossCursor);
    m_view.requestActivate();
    updateBuildingActions();
    messages.showStatus("请在二维视图中左键逐点绘制，右键闭合并提取，按 Esc 取消");
    messages.appendLog("已进入建筑物多边形提取模式。");
}

bool BuildingController::handle(const ViewEvent& event)
{
    const bool press = event.type == ViewEvent::Press;
    if (!m_selection || event.view != ViewKind::Planar || !(press || event.type == ViewEvent::Move))
        return false;
    if (press && event.button == Qt::RightButton) {
        finishBuildingPolygon();
        return true;
    }
    const auto place = m_view.screenToMap(event.position);
    if (!place)
        return true;

    auto& vertices = m_selection->vertices;
    Polyline preview;
    if (press && event.button == Qt::LeftButton) {
        vertices.push_back({place->x(), place->y()});
        m_context.messages.showStatus(
            QString("已添加多边形点：%1；右键闭合并提取").arg(vertices.size()));
    } else if (!vertices.empty()) {
        preview = {{vertices.back().x, vertices.back().y, 0}, {*place, 0}};
    }
    m_view.scene().vectors().setBuildingSelectionPolygon(ToOverlayLine(vertices), preview, false);
    m_view.update();
    return true;
}

void BuildingController::finishBuildingPolygon()
{
    const auto [dsm, vertices] = *m_selection;
    if (vertices.size() < 3)
        return m_context.messages.showStatus("闭合提取多边形至少需要 3 个点");
    if (!CoversTwoByTwoPixels(vertices, m_rasters.layer(dsm)))
        return m_context.messages.showStatus("多边形范围过小，请至少覆盖 2×2 个 DSM 像元");
    endSelection();
    m_view.scene().vectors().setBuildingSelectionPolygon(ToOverlayLine(vertices), {}, true);
    startBuildingExtraction(dsm, vertices);
}

void BuildingController::endSelection()
{
    m_selection.reset();
    m_view.unsetCursor();
    m_view.scene().vectors().clearBuildingSelectionPolygon();
    m_view.update();
    updateBuildingActions();
}

void BuildingController::startFullDsmBuildingExtraction()
{
    if (m_context.views.isDualView())
        return m_context.messages.showStatus("请先退出二三维同步视图，再进行建筑物提取");
    const auto dsm = findDsm("整图建筑物提取未启动：没有唯一可用的平面 DSM 图层。");
    if (!dsm)
        return;
    const OsgPlanarImageLayer* layer = m_rasters.layer(*dsm);
    if (!layer)
        return m_context.messages.showStatus("当前 DSM 图层不可用");
    m_view.scene().vectors().setBuildingSelectionPolygon(CornersOf(layer->fullResolution()), {},
                                                         true);
    m_view.update();
    startBuildingExtraction(*dsm, {});
}

void BuildingController::startBuildingExtraction(const LayerId& dsm,
                                                 std::vector<CoordinatePoint> polygon)
{
    const BuildingBoxes& boxes = m_context.commands.buildingBoxes();
    BuildingExtractionRequest request;
    request.dsmPath = dsm.source.toStdString();
    request.heightThreshold = boxes.minimumHeight->value();
    request.minArea = boxes.minimumArea->value();
    request.simplifyTolerance = boxes.simplifyTolerance->value();
    request.polygon = std::move(polygon);

    Messages& messages = m_context.messages;
    m_percent = 0;
    messages.showProgress(0, "准备提取");
    messages.showStatus(request.polygon.empty() ? "正在提取整幅 DSM 中的建筑物..."
                                                : "正在提取多边形范围内的建筑物...");
    messages.appendLog(request.polygon.empty() ? "开始提取整幅 DSM 中的建筑物。"
                                               : "开始提取多边形范围内的建筑物。");
    m_job.start(
        [request](const JqShared::JobControl& control) { return Extract(request, control); },
        [this](BuildingExtractionResult result) { finishBuildingExtraction(std::move(result)); });
    updateBuildingActions();
}

void BuildingController::cancelBuildingExtraction()
{
    if (m_selection) {
        endSelection();
        return m_context.messages.showStatus("已取消建筑物框选");
    }
    m_cancelRequested = true;
    m_job.cancel();
    updateBuildingActions();
    m_context.messages.showProgress(m_percent, "正在取消...");
    m_context.messages.showStatus("正在取消建筑物提取...");
}

void BuildingController::finishBuildingExtraction(BuildingExtractionResult result)
{
    const bool canceled = std::exchange(m_cancelRequested, false) || result.canceled;
    m_context.messages.hideProgress();
    endSelection();
    if (canceled) {
        m_context.messages.showStatus("建筑物提取已取消");
        return m_context.messages.appendLog("建筑物提取已取消。");
    }
    if (!result.success)
        return m_context.messages.report(
            QString("建筑物提取失败：%1").arg(ToQString(result.message)));

    const auto reportEnd = [this, note = ToQString(result.heightsNote)](const QString& text) {
        m_context.messages.report(WithNote(text, note));
    };
    setResult(std::move(result));
    if (!hasResult()) {
        m_context.layers.dropLayerItem(BuildingExtractionLayerId);
        return reportEnd("提取完成，当前范围未检测到建筑物或围墙");
    }
    const auto withCounts = [this](const QString& text) {
        return text.arg(m_result.buildings.size()).arg(m_result.walls.size());
    };
    const QString name = withCounts("建筑物提取结果（%1 栋，%2 段围墙）");
    m_context.layers.addLayer(BuildingExtractionLayerId, name);
    // An earlier run's item would keep that run's counts.
    LayerTreeWidget& tree = m_context.layers.tree(ViewKind::Planar);
    const QSignalBlocker quiet(tree);
    tree.findLayerItem(BuildingExtractionLayerId)->setText(0, name);
    reportEnd(withCounts("提取完成，已显示 %1 栋建筑物、%2 段围墙"));
}

void BuildingController::setResult(BuildingExtractionResult result)
{
    m_result = std::move(result);
    m_exported = false;
    std::vector<Polyline> footprints, walls;
    for (const BuildingFootprint& building : m_result.buildings)
        footprints.push_back(AtHeightZero(building.outline));
    for (const WallSegment& wall : m_result.walls)
        walls.push_back(AtHeightZero(std::array{wall.start, wall.end}));
    m_view.scene().vectors().setBuildingExtractionResult(std::move(footprints), std::move(walls));
    m_view.update();
    updateBuildingActions();
}

bool BuildingController::setResultVisible(bool visible)
{
    m_view.scene().vectors().setBuildingExtractionResultVisible(visible);
    m_view.update();
    return hasResult();
}

bool BuildingController::removeResult()
{
    if (!hasResult())
        return false;
    setResult({});
    m_context.messages.showStatus("已删除建筑物提取结果");
    m_context.messages.appendLog("已删除建筑物提取结果图层。");
    return true;
}

bool BuildingController::zoomToBuildingExtractionResult(const QString& label)
{
    osg::BoundingBoxd box;
    for (const BuildingFootprint& building : m_result.buildings)
        ExpandBounds(box, building.outline);
    for (const WallSegment& wall : m_result.walls)
        ExpandBounds(box, std::array{wall.start, wall.end});
    if (!box.valid())
        return false;
    m_context.views.bringToFront(ViewKind::Planar);
    ZoomMapViewTo(m_context.views, ViewKind::Planar, WidenedBounds(box, 0.05, 1));
    m_context.messages.showStatus(QString("已缩放至%1").arg(label));
    return true;
}

void BuildingController::exportBuildingExtractionDxf()
{
    const QString path =
        RoVuzizUi::ChooseSaveFile(&m_context.window, {"导出建筑物与围墙 DXF", "DXF 文件 (*.dxf)",
                                                      "BuildingExtractionExport"});
    if (path.isEmpty())
        return;
    const bool saved =
        DeVozIO::WriteBuildingDxf(m_result.buildings, m_result.walls, path.toStdString());
    m_exported |= saved;
    m_context.messages.report(saved ? WithNote("建筑物与围墙 DXF 已导出：" + ShownPath(path),
                                               UtmNote(m_context, ViewKind::Planar))
                                    : "建筑物与围墙 DXF 导出失败：" + ShownPath(path));
}

} // namespace Terrolan
