#include "osgb/MapOsgbLayers.h"

#include "osgb/OsgbPlacement.h"
#include "osgb/ReadModel.h"
#include "planar/OsgPlanarWidget.h"
#include "projected/Projected3DWidget.h"
#include "raster/PlanarZoom.h"
#include "shell/WithNote.h"
#include "shell/WorkbenchContext.h"
#include "view/SceneState.h"

#include <QFileInfo>
#include <osg/PositionAttitudeTransform>

namespace Terrolan {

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
    context.layers.addFamily({
        .owns =
            [](const LayerId& id) {
                return id.kind == LayerKind::Osgb && id.view != ViewKind::Globe;
            },
        .show = std::bind_front(&MapOsgbLayers::setLayerVisible, this),
        .remove = std::bind_front(&MapOsgbLayers::removeLayer, this),
        .zoom =
            [this](const LayerId& id, const QString& label) {
                return id.view == ViewKind::Planar ? zoomToPlanarOsgb(id, label)
                                                   : zoomToProjectedOsgb(id, label);
            },
        .system = [this](const LayerId& id) { return m_systems[id]; },
        .reordered =
            [this](ViewKind view) {
                if (view == ViewKind::Planar)
                    applyPlanarOrder();
            },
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
    if (const auto extent = planarExtent(read.model->layerIn(ViewKind::Planar)))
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
    zoomToProjectedOsgb(read.model->layerIn(ViewKind::Projected), read.model->displayName());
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

    const LayerId id = model.layerIn(view);
    removeTiles(id);
    m_layers[id] = tiles;
    m_systems[id] = model.index.srs;
    m_context.layers.addLayer(id, name);
    messages.appendLog(texts.done.arg(name, QString::number(tiles.size())));
    messages.showStatus(WithNote(texts.status.arg(name), NoteOfLostTiles(read)));
}

osg::ref_ptr<osg::Node> MapOsgbLayers::addTile(ViewKind view, osg::Node& tile,
                                               const osg::Vec3d& origin)
{
    if (view == ViewKind::Projected)
        return m_context.views.view<Projected3DWidget>().addOsgbModel(tile, origin);
    return m_context.views.view<OsgPlanarWidget>().scene().addOsgbModel(
        tile, {origin.x(), origin.y(), 0});
}

void MapOsgbLayers::removeTiles(const LayerId& id)
{
    const auto layer = m_layers.extract(id);
    if (!layer)
        return;
    for (const auto& tile : layer.mapped()) {
        if (id.view == ViewKind::Projected)
            m_context.views.view<Projected3DWidget>().removeOsgbModel(tile);
        else
            m_context.views.view<OsgPlanarWidget>().scene().removeOsgbModel(
                tile->asTransform()->asPositionAttitudeTransform());
    }
    m_context.views.window(id.view)->update();
}

bool MapOsgbLayers::setLayerVisible(const LayerId& id, bool visible)
{
    const auto layer = m_layers.find(id);
    if (layer == m_layers.end())
        return false;
    for (const auto& tile : layer->second)
        SetNodeVisible(*tile, visible);
    m_context.views.window(id.view)->update();
    return true;
}

bool MapOsgbLayers::removeLayer(const LayerId& id)
{
    removeTiles(id);
    m_context.messages.appendLog(QString(id.view == ViewKind::Planar
                                             ? "已删除平面 OSGB 图层：%1"
                                             : "已删除投影三维 OSGB 图层：%1")
                                     .arg(id.source));
    return true;
}

std::optional<MapExtent> MapOsgbLayers::planarExtent(const LayerId& id) const
{
    std::optional<MapExtent> all;
    if (const auto layer = m_layers.find(id); layer != m_layers.end())
        for (const auto& tile : layer->second)
            if (const auto part = PlanarModelExtent(*tile))
                all = all.value_or(*part).United(*part);
    return all;
}

bool MapOsgbLayers::zoomToPlanarOsgb(const LayerId& id, const QString& label)
{
    const auto all = planarExtent(id);
    if (all)
        ZoomToPlanarLayer(m_context, *all, label);
    else
        m_context.messages.appendLog("平面 OSGB 缩放失败：未找到有效模型范围。");
    return all.has_value();
}

bool MapOsgbLayers::zoomToProjectedOsgb(const LayerId& id, const QString& label)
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
        if (const auto layer = m_layers.find(entry.id); layer != m_layers.end())
            topFirst.push_back(&layer->second);
    const int count = int(topFirst.size());
    for (int place = 0; place < count; ++place)
        for (const auto& tile : *topFirst[place])
            ApplyPlanarLayerDrawOrder(tile, place, count);
    m_context.views.window(ViewKind::Planar)->update();
}

} // namespace Terrolan
