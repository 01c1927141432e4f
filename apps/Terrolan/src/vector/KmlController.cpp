#include "vector/KmlController.h"

#include "coordinates/ParameterFileController.h"
#include "forms/BehindProgress.h"
#include "forms/Choosers.h"
#include "globe/GlobeController.h"
#include "globe/GlobeNavigation.h"
#include "layers/LayerPaths.h"
#include "projected/Projected3DWidget.h"
#include "projected/ProjectedImageLayers.h"
#include "shell/WorkbenchContext.h"
#include "text/Utf8.h"
#include "vector/GroundPlacement.h"
#include "vector/KmlImportWorkflow.h"
#include "vector/KmlTargetDialog.h"
#include "vector/MapSystem.h"
#include "vector/VectorBounds.h"
#include "vector/VectorOverlays.h"

#include <QMainWindow>
#include <QMessageBox>

#include <ranges>

namespace Terrolan {

using namespace JqDomain;

namespace {

struct KmlTarget {
    Command command;
    const char* shortName;
    const char* name;
};

const KmlTarget& TargetOf(ViewKind view)
{
    static constexpr KmlTarget byView[] = {
        {Command::LoadKmlToPlanar, "二维平面", "二维平面"},
        {Command::LoadKmlToProjected, "投影三维", "投影三维"},
        {Command::LoadKmlToGlobe, "地球", "三维地球"},
    };
    return byView[int(view)];
}

/// That of the layers which are there already, else the project's.
QString ProposedT47File(const std::vector<KmlLayer>& layers)
{
    for (const KmlLayer& layer : std::views::reverse(layers))
        if (!layer.request.t47ParameterFile.empty())
            return ToQString(layer.request.t47ParameterFile);
    return RoVuzizUi::DefaultT47ParameterFilePath();
}

/// For the end of a message.
QString SetOf(const KmlImportRequest& request)
{
    const QString set = RoVuzizUi::NameOfParameters(ToQString(request.t47ParameterFile));
    return set.isEmpty() ? QString() : "（转换参数 " + set + "）";
}

RoVuzizUi::JobData DataOf(const KmlImportResult& geographic)
{
    std::vector<UCoordinatePoint> places;
    for (const KmlFeature& feature : geographic.features)
        for (const auto& part : feature.parts)
            for (const CoordinatePoint& vertex : part)
                places.push_back({vertex.y, vertex.x, 0});
    return RoVuzizUi::JobData::OfFile(
        ToQString(geographic.sourcePath),
        JqAlgorithm::PlaceOfPoints(places, CoordinateKind::Geodetic, 0, 0));
}

} // namespace

KmlController::KmlController(WorkbenchContext& context, GlobeController& globe,
                             VectorOverlays& overlays)
    : m_context(context), m_globe(globe), m_overlays(overlays)
{
    for (const ViewKind view : AllViews)
        context.commands.bind(TargetOf(view).command, [this, view] { selectAndLoadKmlFile(view); });

    LayerFamily family;
    family.owns = [](const LayerId& id) { return id.kind == LayerKind::Kml; };
    family.show = std::bind_front(&KmlController::setLayerVisible, this);
    family.remove = std::bind_front(&KmlController::removeKmlLayer, this);
    family.zoom = std::bind_front(&KmlController::zoomToKmlLayer, this);
    family.menuEntries = [this](const LayerId& id) {
        return std::vector<LayerMenuEntry>{{"查看属性", [this, id] { showKmlLayerProperties(id); }},
                                           {"重新加载", [this, id] { reloadKmlLayer(id); }}};
    };
    family.reordered = [this](ViewKind view) {
        if (view == ViewKind::Projected) // perhaps with other ground
            updateOverlay(view);
    };
    context.layers.addFamily(std::move(family));
    auto& projected = context.views.view<Projected3DWidget>();
    QObject::connect(&projected, &ViewWindow::modelTilesArrived, &projected,
                     [this] { updateOverlay(ViewKind::Projected); });
    QObject::connect(&projected.images(), &ProjectedImageLayers::heightsRead, &projected,
                     [&, this] {
                         updateOverlay(ViewKind::Projected);
                         if (context.views.isShown(ViewKind::Projected) &&
                             projected.viewProjectionMatrix() == m_zoomedView)
                             zoomToKmlLayer(m_zoomedLayer, {});
                     });
    context.shutdown.addJob(ShutdownJob::KmlLoad, m_reading);
}

void KmlController::selectAndLoadKmlFile(ViewKind view)
{
    const QString path = CleanLayerPath(RoVuzizUi::ChooseOpenFile(
        &m_context.window,
        {"选择 KML 文件", "KML 文件 (*.kml);;所有文件 (*.*)", "TerrolanKmlFile"}));
    if (path.isEmpty())
        return;
    KmlImportRequest plain;
    plain.kmlPath = path.toStdString();
    const auto load = [this, view](const KmlImportRequest& request) {
        m_context.messages.appendLog(
            QString("正在加载 KML：%1").arg(ShownPath(ToQString(request.kmlPath))));
        read(request, "KML 加载失败", [this, view, request](KmlImportResult content) {
            addKmlLayer(view, request, std::move(content));
        });
    };
    if (view == ViewKind::Globe)
        return load(plain);
    read(plain, "KML 加载失败", [this, view, load](const KmlImportResult& geographic) {
        if (const auto request = askForTarget(view, geographic))
            load(*request);
    });
}

void KmlController::read(const KmlImportRequest& request, const QString& failureTitle, Show show)
{
    RoVuzizUi::ShowJobProgress(m_reading, "加载 KML", "正在读取 KML 文件...", m_context.window);
    m_reading.start(
        [request](const JqShared::JobControl& control) {
            return DeVozWorkflow::KmlImportWorkflow::Import(request, control.progress,
                                                            control.canceled);
        },
        [this, failureTitle, show = std::move(show)](KmlImportResult result) {
            if (result.success)
                return show(std::move(result));
            if (result.canceled)
                return m_context.messages.report("KML 加载已取消。");
            const QString reason = ToQString(result.message);
            m_context.messages.appendLog(QString("%1：%2").arg(failureTitle, reason));
            QMessageBox::warning(&m_context.window, failureTitle, reason);
        });
}

/// The view that shows where the layers lie that a file comes to.
ViewKind KmlController::mapBeneath(ViewKind view) const
{
    const ViewArea& views = m_context.views;
    if (!views.isDualView() || !views.hooks(view).isEmpty())
        return view;
    return view == ViewKind::Planar ? ViewKind::Projected : ViewKind::Planar; // they are in step
}

std::optional<KmlImportRequest> KmlController::askForTarget(ViewKind view,
                                                            const KmlImportResult& geographic)
{
    const ViewKind beneath = mapBeneath(view);
    const ViewHooks& hooks = m_context.views.hooks(beneath);
    const MapExtent map = // an empty view is still where the last job lay
        hooks.isEmpty() ? MapExtent() : hooks.visibleExtent().value_or(MapExtent());
    const double east = (map.minX + map.maxX) / 2, north = (map.minY + map.maxY) / 2;
    const bool isLocal = map.HasArea() && !JqAlgorithm::IsOnGaussPlane(east, north);
    const QString t47 = ProposedT47File(m_layers);
    KmlTargetDialog dialog(&m_context.window, t47,
                           isLocal ? std::nullopt
                                   : DeVozService::RecommendKmlTargetCrs(
                                         geographic, east, SystemOfMap(m_context, beneath)));
    if (isLocal)
        dialog.preferT47();
    if (t47 == RoVuzizUi::DefaultT47ParameterFilePath())
        dialog.noteT47Job(RoVuzizUi::JobOfDefaultParameters(), DataOf(geographic));
    m_takenOver.clear();
    QObject::connect(&dialog, &KmlTargetDialog::takenOver,
                     [this](const QString& sentence) { m_takenOver = sentence; });
    if (dialog.exec() != QDialog::Accepted)
        return std::nullopt;
    return dialog.request(geographic.sourcePath);
}

void KmlController::addKmlLayer(ViewKind view, const KmlImportRequest& request,
                                KmlImportResult content)
{
    const LayerId id{view, LayerKind::Kml, QString::number(m_nextNumber++)};
    const QString name = LayerDisplayName(ToQString(request.kmlPath));
    m_layers.push_back({id, name, true, request, std::move(content)});
    if (view == ViewKind::Globe)
        m_globe.initializeEarthScene();
    m_context.layers.addLayer(id, name);
    if (view != ViewKind::Projected) // which has heard of it
        updateOverlay(view);
    zoomToKmlLayer(id, name);
    m_context.messages.report(QString("KML 已加载到%1：%2").arg(TargetOf(view).shortName, name) +
                              SetOf(request));
    if (!m_takenOver.isEmpty())
        m_context.messages.report(std::exchange(m_takenOver, {}));
}

KmlLayer* KmlController::findLayer(const LayerId& id)
{
    const auto found = std::ranges::find(m_layers, id, &KmlLayer::id);
    return found == m_layers.end() ? nullptr : &*found;
}

bool KmlController::setLayerVisible(const LayerId& id, bool visible)
{
    KmlLayer* layer = findLayer(id);
    if (!layer)
        return false;
    layer->visible = visible;
    updateOverlay(layer->id.view);
    return true;
}

bool KmlController::removeKmlLayer(const LayerId& id)
{
    const bool found = setLayerVisible(id, false);
    std::erase_if(m_layers, [&](const KmlLayer& layer) { return layer.id == id; });
    return found;
}

void KmlController::reloadKmlLayer(const LayerId& id)
{
    const KmlLayer* known = findLayer(id);
    if (!known)
        return;
    read(known->request, "KML 重新加载失败", [this, id](KmlImportResult content) {
        KmlLayer* layer = findLayer(id);
        if (!layer)
            return;
        layer->content = std::move(content);
        updateOverlay(layer->id.view);
        m_context.messages.report(QString("KML 已重新加载：%1").arg(layer->name) +
                                  SetOf(layer->request));
    });
}

bool KmlController::zoomToKmlLayer(const LayerId& id, const QString& label)
{
    const KmlLayer* layer = findLayer(id);
    if (!layer)
        return false;
    osg::BoundingBoxd box, aboveGround;
    for (const KmlFeature& feature : placedFeatures(*layer)) {
        for (const auto& part : feature.parts) {
            ExpandBounds(box, part);
            if (feature.heights == KmlHeights::AboveGround)
                ExpandBounds(aboveGround, part);
        }
    }
    if (!box.valid())
        return false;

    if (layer->id.view != ViewKind::Globe) {
        m_context.views.bringToFront(layer->id.view);
        ZoomMapViewTo(m_context.views, layer->id.view, WidenedBounds(box, 0.15, 1));
        if (layer->id.view == ViewKind::Projected) {
            m_zoomedLayer = id;
            m_zoomedView = m_context.views.view<Projected3DWidget>().viewProjectionMatrix();
        }
        return true;
    }
    m_context.views.setCurrentView(ViewKind::Globe);
    if (!m_globe.initializeEarthScene())
        return false;
    box = WidenedBounds(box, 0.15, 1e-5);
    QString error;
    const bool moved = ZoomToLayerExtent(
        &m_globe.window(), {box.xMin(), box.yMin(), box.xMax(), box.yMax()}, label, &error,
        aboveGround.valid() ? std::max(aboveGround.zMax(), 0.0) : 0);
    if (!moved && !error.isEmpty())
        m_context.messages.appendLog(error);
    return moved;
}

void KmlController::showKmlLayerProperties(const LayerId& id)
{
    const KmlLayer* layer = findLayer(id);
    if (!layer)
        return;
    const auto count = [&](KmlGeometryKind kind) {
        return QString::number(
            std::ranges::count(layer->content.features, kind, &KmlFeature::kind));
    };
    const QString system = ToQString(layer->content.targetSrs);
    QMessageBox::information(&m_context.window, "KML 图层属性",
                             QString("图层名称：%1\n文件路径：%2\n目标视图：%3\n目标坐标系：%4\n"
                                     "点要素：%5\n线要素：%6\n面要素：%7")
                                 .arg(layer->name, ShownPath(ToQString(layer->request.kmlPath)),
                                      TargetOf(layer->id.view).name,
                                      system.isEmpty() ? "未指定" : system,
                                      count(KmlGeometryKind::Point), count(KmlGeometryKind::Line),
                                      count(KmlGeometryKind::Polygon)));
}

void KmlController::updateOverlay(ViewKind view)
{
    std::vector<KmlShapes> shown;
    for (const KmlLayer& layer : m_layers) {
        if (layer.id.view != view || !layer.visible)
            continue;
        std::vector<KmlFeature> features = placedFeatures(layer);
        const auto aboveGround = std::ranges::stable_partition(features, [&](const auto& feature) {
            return view != ViewKind::Globe || feature.heights != KmlHeights::AboveGround;
        });
        const bool inDegrees = view == ViewKind::Globe;
        shown.push_back(
            CollectKmlShapes(layer.id, {features.begin(), aboveGround.begin()}, inDegrees));
        shown.push_back(CollectKmlShapes(layer.id, aboveGround, inDegrees));
        shown.back().areAboveGround = true;
    }
    m_overlays.setKml(view, std::move(shown));
}

/// The globe's overlay finds the ground by itself, and the planar view needs no heights.
std::vector<KmlFeature> KmlController::placedFeatures(const KmlLayer& layer) const
{
    std::vector<KmlFeature> features = layer.content.features;
    if (layer.id.view == ViewKind::Projected)
        PlaceOnGround(features, m_context.views.view<Projected3DWidget>());
    else
        DropMeaninglessHeights(features);
    return features;
}

} // namespace Terrolan
