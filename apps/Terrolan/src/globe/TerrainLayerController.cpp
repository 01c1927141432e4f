#include "globe/TerrainLayerController.h"

#include "FailWith.h"
#include "forms/Choosers.h"
#include "globe/EarthScene.h"
#include "globe/GlobeController.h"
#include "globe/GlobeNavigation.h"
#include "layers/GlobeLayerOrder.h"
#include "layers/LayerPaths.h"
#include "layers/LayerTreeWidget.h"
#include "shell/WorkbenchContext.h"
#include "terrain/LocalTerrainConversionWorkflow.h"
#include "text/Utf8.h"

#include <QFile>
#include <QFileInfo>
#include <QGuiApplication>
#include <QMainWindow>
#include <QMessageBox>

namespace Terrolan {

namespace {

LayerId TerrainIdOf(const QString& path)
{
    return {ViewKind::Globe, LayerKind::Terrain, CleanLayerPath(path)};
}

/// The planar profiles write a TIFF under the same suffix.
bool IsPlanarDsm(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && QByteArrayList{"II", "MM"}.contains(file.read(2));
}

} // namespace

TerrainLayerController::TerrainLayerController(WorkbenchContext& context, GlobeController& globe)
    : m_context(context), m_globe(globe)
{
    context.commands.bind(Command::LoadTerrain, [this] { chooseFile(); });
    context.layers.addFamily({
        .owns = [](const LayerId& id) { return id.kind == LayerKind::Terrain; },
        .show = std::bind_front(&TerrainLayerController::setLocalTerrainVisible, this),
        .remove = std::bind_front(&TerrainLayerController::removeLocalTerrain, this),
        .zoom = std::bind_front(&TerrainLayerController::zoomToLocalTerrain, this),
        .restore = {{RestoreStep::LocalTerrains,
                     std::bind_front(&TerrainLayerController::restoreLocalTerrainLayers, this)}},
    });
    connect(qGuiApp, &QGuiApplication::focusWindowChanged, this,
            &TerrainLayerController::renewChangedPackages);
}

void TerrainLayerController::log(const QString& text, const QString& path)
{
    m_context.messages.appendLog(text.arg(ShownPath(path)));
}

void TerrainLayerController::chooseFile()
{
    const QString path = RoVuzizUi::ChooseOpenFile(
        &m_context.window,
        {"选择本地地形 jdem 文件", "jdem 文件 (*.jdem);;所有文件 (*.*)", "TerrolanLocalJqtFile"});
    if (path.isEmpty())
        return;
    if (QString reason; !loadLocalJqtTerrain(path, &reason)) {
        QMessageBox::warning(&m_context.window, "本地地形加载失败",
                             QString("所选 jdem 文件未能加载：%1\n%2")
                                 .arg(ShownPath(CleanLayerPath(path)), reason)
                                 .trimmed());
        return;
    }
    m_context.views.bringToFront(ViewKind::Globe);
    m_context.layers.zoomToLayer(TerrainIdOf(path), LayerDisplayName(path));
}

bool TerrainLayerController::loadLocalJqtTerrain(const QString& givenPath, QString* reason)
{
    const QString path = CleanLayerPath(givenPath);
    if (m_context.messages.refuseLegacyPackage(path, reason) || path.isEmpty())
        return false;
    if (!m_globe.initializeEarthScene()) {
        m_context.messages.appendLog("本地地形加载失败：地球场景未初始化。");
        return FailWith(reason, "地球场景未初始化。");
    }
    EarthScene& scene = m_globe.scene();
    QString error;
    if (!scene.addLocalJqtElevationLayer(path, &error) ||
        !scene.setLayerVisible(EarthScene::localJqtElevationLayerName(path), true)) {
        log("本地地形加载失败：%1", error.isEmpty() ? path : error);
        if (IsPlanarDsm(path)) {
            error = "该文件是平面 DSM；请在转换时将输出用途选为“三维地球地形（经纬度分层）”。";
            m_context.messages.report(error);
        }
        return FailWith(reason, error);
    }
    const LayerId id = TerrainIdOf(path);
    LayerTreeWidget& tree = m_context.layers.tree(ViewKind::Globe);
    const bool isNew = !tree.hasLayer(id);
    m_context.layers.addLayer(id, LayerDisplayName(path));
    // A survey usually comes after the coarser terrain around it.
    if (isNew)
        tree.moveLayerToTop(id);
    m_context.messages.report(QString("已加载本地地形：%1").arg(ShownPath(path)));
    return true;
}

bool TerrainLayerController::setLocalTerrainVisible(const LayerId& id, bool visible)
{
    const QString& path = id.source;
    EarthScene& scene = m_globe.scene();
    const bool isLoaded = scene.setLayerVisible(GlobeSceneLayerName(id), visible);
    // A changed file that can't be read leaves the heights that are known.
    if (visible && (!isLoaded || scene.isLocalJqtOutdated(path)) && !loadLocalJqtTerrain(path) &&
        !isLoaded)
        return false;
    log(visible ? "已显示本地地形：%1" : "已隐藏本地地形：%1", path);
    return true;
}

void TerrainLayerController::renewChangedPackages()
{
    for (const LayerTreeEntry& entry : m_context.layers.entries(ViewKind::Globe)) {
        const QString& path = entry.id.source;
        if (!entry.visible || !m_globe.scene().isLocalJqtOutdated(path))
            continue;
        // A file that can't be read is reported once.
        const QDateTime changed = QFileInfo(path).lastModified();
        if (std::exchange(m_renewals[path], changed) != changed)
            loadLocalJqtTerrain(path);
    }
}

bool TerrainLayerController::removeLocalTerrain(const LayerId& id)
{
    if (!m_globe.scene().removeLayer(GlobeSceneLayerName(id)))
        return false;
    log("已删除本地地形：%1", id.source);
    return true;
}

bool TerrainLayerController::zoomToLocalTerrain(const LayerId& id, const QString& label)
{
    Messages& messages = m_context.messages;
    const JqDomain::TerrainPackageInfo info =
        DeVozWorkflow::LocalTerrainConversionWorkflow::InspectJqt(id.source.toStdString());
    if (!info.valid) {
        log("本地地形缩放失败：%1", info.message.empty() ? id.source : ToQString(info.message));
        return false;
    }
    if (!m_globe.initializeEarthScene()) {
        messages.appendLog("本地地形缩放失败：地球坐标系无效。");
        return false;
    }
    QString error;
    const bool zoomed = ZoomToLayerExtent(
        &m_globe.window(), {info.minX, info.minY, info.maxX, info.maxY}, label, &error);
    messages.appendLog(zoomed ? QString("已缩放至图层位置：%1").arg(label) : error);
    return zoomed;
}

QList<LayerId> TerrainLayerController::restoreLocalTerrainLayers(const QList<LayerTreeEntry>& saved)
{
    QList<LayerId> failed;
    for (const LayerTreeEntry& entry : saved) {
        const QString& path = entry.id.source;
        if (!QFileInfo::exists(path)) {
            log("本地地形文件不存在，已跳过恢复：%1", path);
        } else if (loadLocalJqtTerrain(path)) {
            m_context.layers.setLayerVisible(entry.id, entry.visible);
        } else {
            log("本地地形恢复失败：%1", path);
            failed << entry.id;
        }
    }
    return failed;
}

} // namespace Terrolan
