#include "osgb/MapOsgbLayers.h"

#include "layers/LayerIds.h"
#include "osgb/OsgbPlacement.h"
#include "osgb/ReadModel.h"
#include "planar/OsgPlanarWidget.h"
#include "projected/Projected3DWidget.h"
#include "raster/PlanarZoom.h"
#include "shell/WorkbenchContext.h"
#include "view/SceneState.h"

#include <QFileInfo>
#include <osg/PositionAttitudeTransform>

namespace Terrolan {

namespace {

QString LayerIdOf(ViewKind view, const IndexedModel& model)
{
    return (view == ViewKind::Planar ? MakePlanarLayerId : MakeProjectedLayerId)("osgb",
                                                                                 model.indexPath);
}

ViewKind ViewOf(const QString& id)
{
    return IsPlanarOsgbLayerId(id) ? ViewKind::Planar : ViewKind::Projected;
}

} // namespace

struct MapOsgbLayers::LoadTexts {
    QString begun;
    const char* origin;
    QString tileMissing;
    QString tileUnreadable;
    QString failed;
    QString done;
    QString status;
};

MapOsgbLayers::MapOsgbLayers(WorkbenchContext& context) : m_context(context)
{
    const auto show = std::bind_front(&MapOsgbLayers::setLayerVisible, this);
    const auto remove = std::bind_front(&MapOsgbLayers::removeLayer, this);
    context.layers.addFamily({
        .owns = IsPlanarOsgbLayerId,
        .show = show,
        .remove = remove,
        .zoom = std::bind_front(&MapOsgbLayers::zoomToPlanarOsgb, this),
        .reordered =
            [this](ViewKind view) {
                if (view == ViewKind::Planar)
                    applyPlanarOrder();
            },
    });
    context.layers.addFamily({
        .owns = IsProjectedOsgbLayerId,
        .show = show,
        .remove = remove,
        .zoom = std::bind_front(&MapOsgbLayers::zoomToProjectedOsgb, this),
    });
    context.shutdown.addStep(ShutdownStep::ClearLayers, [this] { m_layers.clear(); });
}

void MapOsgbLayers::loadPlanarOsgb(const ReadModel& read)
{
    load(ViewKind::Planar, read,
         {.begun = "正在平面加载 OSGB：%1",
          .origin = "OSGB 原点坐标：东=%.2f 北=%.2f 高=%.2f (平面Z固定为0)",
          .tileMissing = "跳过不存在的 OSGB 文件：%1",
          .tileUnreadable = "OSGB 文件加载失败：%1",
          .failed = "平面 OSGB 加载失败：全部 %1 个根节点均无法读取。",
          .done = "平面 OSGB 加载完成：%1，%2 个根节点。",
          .status = "已平面加载 OSGB：%1"});
    if (const auto extent = planarExtent(LayerIdOf(ViewKind::Planar, *read.model)))
        ShowLoadedPlanarLayer(m_context, *extent, read.model->displayName());
}

void MapOsgbLayers::loadProjectedOsgb(const ReadModel& read)
{
    load(ViewKind::Projected, read,
         {.begun = "正在投影三维加载 OSGB：%1",
          .origin = "投影三维 OSGB 原点坐标：东=%.2f 北=%.2f 高=%.2f",
          .tileMissing = "跳过不存在的投影三维 OSGB 文件：%1",
          .tileUnreadable = "投影三维 OSGB 文件加载失败：%1",
          .failed = "投影三维 OSGB 加载失败：全部 %1 个根节点均无法读取。",
          .done = "投影三维 OSGB 加载完成：%1，%2 个根节点。",
          .status = "已投影三维加载 OSGB：%1"});
    zoomToProjectedOsgb(LayerIdOf(ViewKind::Projected, *read.model), read.model->displayName());
}

void MapOsgbLayers::load(ViewKind view, const ReadModel& read, const LoadTexts& texts)
{
    const IndexedModel& model = *read.model;
    Messages& messages = m_context.messages;
    const QString name = model.displayName();
    const auto [east, north, height] = JqAlgorithm::OriginEastFirst(model.index.origin);
    messages.appendLog(texts.begun.arg(name));
    messages.appendLog(QString::asprintf(texts.origin, east, north, height));

    Tiles tiles;
    QString trouble;
    const auto files = model.rootTiles();
    for (qsizetype i = 0; i < files.size(); ++i) {
        if (const auto& tile = read.tiles[i]) {
            tiles.push_back(addTile(view, *tile, {east, north, height}));
            continue;
        }
        const QFileInfo& file = files[i];
        trouble = (file.exists() ? texts.tileUnreadable : texts.tileMissing)
                      .arg(ShownPath(file.filePath()));
        messages.appendLog(trouble);
    }
    if (tiles.empty()) {
        const QString reason = texts.failed.arg(model.index.rootFiles.size());
        messages.appendLog(reason);
        throw std::runtime_error((reason + '\n' + trouble).toStdString());
    }

    const QString id = LayerIdOf(view, model);
    removeTiles(id);
    m_layers[id] = tiles;
    m_context.layers.addLayer(view, name, "osgb", id);
    messages.appendLog(texts.done.arg(name, QString::number(tiles.size())));
    messages.showStatus(texts.status.arg(name));
}

osg::ref_ptr<osg::Node> MapOsgbLayers::addTile(ViewKind view, osg::Node& tile,
                                               const osg::Vec3d& origin)
{
    if (view == ViewKind::Projected)
        return m_context.views.view<Projected3DWidget>().addOsgbModel(tile, origin);
    return m_context.views.view<OsgPlanarWidget>().scene().addOsgbModel(
        tile, {origin.x(), origin.y(), 0});
}

void MapOsgbLayers::removeTiles(const QString& id)
{
    const auto layer = m_layers.extract(id);
    if (!layer)
        return;
    for (const auto& tile : layer.mapped()) {
        if (ViewOf(id) == ViewKind::Projected)
            m_context.views.view<Projected3DWidget>().removeOsgbModel(tile);
        else
            m_context.views.view<OsgPlanarWidget>().scene().removeOsgbModel(
                tile->asTransform()->asPositionAttitudeTransform());
    }
    m_context.views.window(ViewOf(id))->update();
}

bool MapOsgbLayers::setLayerVisible(const QString& id, bool visible)
{
    const auto layer = m_layers.find(id);
    if (layer == m_layers.end())
        return false;
    for (const auto& tile : layer->second)
        SetNodeVisible(*tile, visible);
    m_context.views.window(ViewOf(id))->update();
    return true;
}

bool MapOsgbLayers::removeLayer(const QString& id)
{
    removeTiles(id);
    m_context.messages.appendLog(QString(ViewOf(id) == ViewKind::Planar
                                             ? "已删除平面 OSGB 图层：%1"
                                             : "已删除投影三维 OSGB 图层：%1")
                                     .arg(SourcePathFromLayerId(id)));
    return true;
}

std::optional<MapExtent> MapOsgbLayers::planarExtent(const QString& id) const
{
    std::optional<MapExtent> all;
    if (const auto layer = m_layers.find(id); layer != m_layers.end())
        for (const auto& tile : layer->second)
            if (const auto part = PlanarModelExtent(*tile))
                all = all.value_or(*part).United(*part);
    return all;
}

bool MapOsgbLayers::zoomToPlanarOsgb(const QString& id, const QString& label)
{
    const auto all = planarExtent(id);
    if (all)
        ZoomToPlanarLayer(m_context, *all, label);
    else
        m_context.messages.appendLog("平面 OSGB 缩放失败：未找到有效模型范围。");
    return all.has_value();
}

bool MapOsgbLayers::zoomToProjectedOsgb(const QString& id, const QString& label)
{
    osg::BoundingBoxd box;
    if (const auto layer = m_layers.find(id); layer != m_layers.end()) {
        for (const auto& tile : layer->second) {
            const osg::BoundingSphere& bound = tile->getBound();
            if (bound.valid() && std::isfinite(bound.radius()))
                box.expandBy(osg::BoundingSphered(bound.center(), std::max(bound.radius(), 1.f)));
        }
    }
    if (!box.valid()) {
        m_context.messages.appendLog("投影三维 OSGB 缩放失败：未找到有效模型范围。");
        return false;
    }
    m_context.views.bringToFront(ViewKind::Projected);
    m_context.views.view<Projected3DWidget>().zoomToBounds(box);
    m_context.views.reportCameraMoved(ViewKind::Projected);
    m_context.messages.appendLog(QString("已缩放至图层位置：%1").arg(label));
    return true;
}

/// A model that is higher in the tree covers a lower one, whatever their heights.
void MapOsgbLayers::applyPlanarOrder()
{
    std::vector<const Tiles*> topFirst;
    for (const LayerTreeEntry& entry : m_context.layers.entries(ViewKind::Planar))
        if (const auto layer = m_layers.find(entry.sourceId); layer != m_layers.end())
            topFirst.push_back(&layer->second);
    const int count = int(topFirst.size());
    for (int place = 0; place < count; ++place)
        for (const auto& tile : *topFirst[place])
            ApplyPlanarLayerDrawOrder(tile, place, count);
    m_context.views.window(ViewKind::Planar)->update();
}

} // namespace Terrolan
