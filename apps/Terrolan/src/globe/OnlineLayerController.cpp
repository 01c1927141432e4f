#include "globe/OnlineLayerController.h"

#include "globe/EarthScene.h"
#include "globe/GlobeController.h"
#include "globe/GlobeNavigation.h"
#include "imagery/ImagerySource.h"
#include "layers/GlobeLayerOrder.h"
#include "layers/LayerTreeWidget.h"
#include "shell/WorkbenchContext.h"

#include <QUrlQuery>

namespace Terrolan {

namespace {

constexpr int RestMs = 600;
constexpr int FirstTerrainLevel = 10;
constexpr int FirstFineTerrainLevel = 14;

bool IsTerrainSwitchedOn()
{
    const ImagerySource* source = ImagerySources().findSource(TiandituTerrainKey);
    return source && source->visible;
}

/// As the sources are shipped: nothing follows "tk=".
bool LacksToken(const ImagerySource& source)
{
    const QUrlQuery query(QUrl(source.url).query());
    return query.hasQueryItem("tk") && query.queryItemValue("tk").isEmpty();
}

} // namespace

OnlineLayerController::OnlineLayerController(WorkbenchContext& context, GlobeController& globe)
    : m_context(context), m_globe(globe)
{
    context.commands.bindOnlineLayers(
        [this](const QString& key, bool on) { switchOnlineLayer(key, on); });
    context.layers.addFamily({
        .owns =
            [](const LayerId& id) {
                return id.kind == LayerKind::Online && ImagerySources().findSource(id.source);
            },
        .show = std::bind_front(&OnlineLayerController::setOnlineLayerVisible, this),
        .remove =
            [this](const LayerId& id) {
                switchOnlineLayer(id.source, false);
                return true;
            },
        .restore = {{RestoreStep::DefaultOnlineLayers,
                     [this](const auto&) {
                         restoreDefaultLayers();
                         return QList<LayerId>();
                     }},
                    {RestoreStep::OnlineLayers,
                     [this](const QList<LayerTreeEntry>& saved) {
                         restoreGlobeOnlineLayers(saved);
                         return QList<LayerId>();
                     }}},
    });
    updateOnlineLayerActions();

    m_terrainTimer.setSingleShot(true);
    connect(&m_terrainTimer, &QTimer::timeout, this,
            &OnlineLayerController::connectTerrainForLevel);
    connect(&globe.window(), &osgQOpenGLWidget::navigationActivity, this,
            &OnlineLayerController::pauseTiandituTerrainFetch);
    context.shutdown.addStep(ShutdownStep::StopTimers, [this] {
        m_terrainTimer.stop();
        m_globe.window().disconnect(this);
    });
}

EarthScene& OnlineLayerController::scene() const
{
    return m_globe.scene();
}

void OnlineLayerController::switchOnlineLayer(const QString& key, bool on)
{
    if (!(on ? connectOnlineLayer(key) : disconnectOnlineLayer(key))) {
        m_context.messages.report(QString("图层切换失败：%1").arg(key));
        if (on && key == TiandituTerrainKey && ImagerySources().defaultKey().isEmpty())
            m_context.messages.report("天地图真实高程图层缺少 token");
    }
    updateOnlineLayerActions();
}

bool OnlineLayerController::putOnGlobe(const QString& key)
{
    if (!ImagerySources().findSource(key) || !m_globe.initializeEarthScene())
        return false;
    if (key == TiandituTerrainKey) {
        if (!scene().addElevationLayer(key))
            return false;
        // Whether it stays depends on the camera's height.
        scene().setTiandituRemoteFetchSuspended(true);
        scheduleTiandituTerrainConnect(0);
    } else if (!scene().setLayerVisible(key, true) && !scene().addSourceLayer(key)) {
        return false;
    }
    return ImagerySources().setSourceVisible(key, true);
}

bool OnlineLayerController::connectOnlineLayer(const QString& key)
{
    if (!putOnGlobe(key))
        return false;
    const ImagerySource source = *ImagerySources().findSource(key);
    m_context.layers.addLayer({.source = key}, source.name, ImagerySourceCategory(source));
    m_context.messages.appendLog(
        QString(key == TiandituTerrainKey ? "已开始接通图层：%1" : "已加载图层：%1")
            .arg(source.name));
    if (key != TiandituTerrainKey && LacksToken(source))
        m_context.messages.report(
            QString("%1缺少 token，无法显示：请在 imagery_sources.json 中该图源的 tk= 之后填写")
                .arg(source.name));
    return true;
}

bool OnlineLayerController::disconnectOnlineLayer(const QString& key)
{
    if (!ImagerySources().setSourceVisible(key, false))
        return false;
    const LayerId id{.source = key};
    const bool listed = m_context.layers.tree(ViewKind::Globe).hasLayer(id);
    const bool removed = key == TiandituTerrainKey ? takeTerrainOff(TerrainBand::Undecided)
                                                   : scene().removeLayer(key);
    m_context.layers.dropLayerItem(id);
    if (listed || removed)
        m_context.messages.appendLog(
            QString("已删除图层：%1").arg(ImagerySources().findSource(key)->name));
    return listed || removed;
}

bool OnlineLayerController::setOnlineLayerVisible(const LayerId& id, bool visible)
{
    const QString& key = id.source;
    const bool isTerrain = key == TiandituTerrainKey;
    const QString name = GlobeSceneLayerName(id);
    if (!visible) {
        isTerrain ? takeTerrainOff(TerrainBand::Undecided) : scene().setLayerVisible(name, false);
        return ImagerySources().setSourceVisible(key, false);
    }
    if ((isTerrain || scene().hasLayer(name)) && putOnGlobe(key))
        return true;
    switchOnlineLayer(key, true);
    return scene().hasLayer(name);
}

void OnlineLayerController::updateOnlineLayerActions()
{
    for (const QString& key : m_context.commands.onlineLayerKeys())
        m_context.commands.setOnlineLayerState(
            key, ImagerySources().findSource(key),
            m_context.layers.tree(ViewKind::Globe).hasLayer({.source = key}));
}

void OnlineLayerController::restoreDefaultLayers()
{
    if (scene().addVisibleImageryLayers())
        m_context.messages.appendLog("已按图源配置加载默认在线图层");
}

void OnlineLayerController::restoreGlobeOnlineLayers(const QList<LayerTreeEntry>& saved)
{
    for (const LayerTreeEntry& entry : saved) {
        const QString& key = entry.id.source;
        if (key == TiandituTerrainKey) {
            if (entry.visible)
                scheduleTiandituTerrainConnect(RestMs);
        } else if (!scene().setLayerVisible(key, entry.visible) && entry.visible &&
                   !scene().addSourceLayer(key)) {
            m_context.messages.appendLog(
                QString("图层恢复失败：%1").arg(ImagerySources().findSource(key)->name));
        }
    }
}

void OnlineLayerController::scheduleTiandituTerrainConnect(int delayMs)
{
    m_terrainTimer.start(delayMs);
}

void OnlineLayerController::pauseTiandituTerrainFetch()
{
    if (!IsTerrainSwitchedOn())
        return;
    scene().setTiandituRemoteFetchSuspended(true);
    scheduleTiandituTerrainConnect(RestMs);
}

/// True when it was on the globe.
bool OnlineLayerController::takeTerrainOff(TerrainBand band)
{
    m_terrainTimer.stop();
    m_terrainBand = band;
    scene().setTiandituRemoteFetchSuspended(true);
    return scene().removeLayer(TiandituTerrainSceneName);
}

void OnlineLayerController::connectTerrainForLevel()
{
    if (!IsTerrainSwitchedOn() || !m_globe.isInitialized())
        return;
    if (m_globe.window().manipulator()->isFlying())
        return pauseTiandituTerrainFetch();
    const int level = GlobeTileLevel(m_globe.window());
    if (level < FirstTerrainLevel) {
        takeTerrainOff(TerrainBand::Off);
        return;
    }
    if (!scene().addElevationLayer(TiandituTerrainKey))
        return m_context.messages.appendLog("天地图真实地形暂未接通。");
    scene().moveLayerToBottom(TiandituTerrainSceneName);
    scene().setTiandituRemoteFetchSuspended(false);

    const auto band = level < FirstFineTerrainLevel ? TerrainBand::Coarse : TerrainBand::Fine;
    if (std::exchange(m_terrainBand, band) != band)
        scene().invalidateLayerTiles(TiandituTerrainSceneName);
    m_context.messages.appendLog(
        QString("已接通图层：%1").arg(ImagerySources().findSource(TiandituTerrainKey)->name));
}

} // namespace Terrolan
