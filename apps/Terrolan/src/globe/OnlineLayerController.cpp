#include "globe/OnlineLayerController.h"

#include "globe/EarthScene.h"
#include "globe/GlobeController.h"
#include "globe/GlobeNavigation.h"
#include "imagery/ImagerySource.h"
#include "layers/GlobeLayerOrder.h"
#include "layers/LayerIds.h"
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
    const ImagerySource* source = ImagerySources().findSource(TiandituTerrainLayerId);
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
        .owns = [](const QString& id) { return ImagerySources().findSource(id) != nullptr; },
        .show = [this](const QString& id, bool on) { return setOnlineLayerVisible(id, on); },
        .remove =
            [this](const QString& id) {
                switchOnlineLayer(id, false);
                return true;
            },
        .restore = {{RestoreStep::DefaultOnlineLayers,
                     [this](const LayerRestorePlan&) {
                         restoreDefaultLayers();
                         return QStringList();
                     }},
                    {RestoreStep::OnlineLayers,
                     [this](const LayerRestorePlan& plan) {
                         restoreGlobeOnlineLayers(plan);
                         return QStringList();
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
        if (on && IsTiandituTerrainLayerId(key) && ImagerySources().defaultKey().isEmpty())
            m_context.messages.report("天地图真实高程图层缺少 token");
    }
    updateOnlineLayerActions();
}

bool OnlineLayerController::putOnGlobe(const QString& key)
{
    if (!ImagerySources().findSource(key) || !m_globe.initializeEarthScene())
        return false;
    if (IsTiandituTerrainLayerId(key)) {
        if (!scene().addElevationLayer(key))
            return false;
        // Whether it stays depends on the camera's height.
        scene().setTiandituRemoteFetchSuspended(true);
        scheduleTiandituTerrainConnect(0);
    } else if (!scene().setLayerVisible(GlobeSceneLayerName(key), true) &&
               !scene().addSourceLayer(key)) {
        return false;
    }
    return ImagerySources().setSourceVisible(key, true);
}

bool OnlineLayerController::connectOnlineLayer(const QString& key)
{
    if (!putOnGlobe(key))
        return false;
    const ImagerySource source = *ImagerySources().findSource(key);
    m_context.layers.addLayer(ViewKind::Globe, source.name, ImagerySourceCategory(source), key);
    m_context.messages.appendLog(
        QString(IsTiandituTerrainLayerId(key) ? "已开始接通图层：%1" : "已加载图层：%1")
            .arg(source.name));
    if (!IsTiandituTerrainLayerId(key) && LacksToken(source))
        m_context.messages.report(
            QString("%1缺少 token，无法显示：请在 imagery_sources.json 中该图源的 tk= 之后填写")
                .arg(source.name));
    return true;
}

bool OnlineLayerController::disconnectOnlineLayer(const QString& key)
{
    if (!ImagerySources().setSourceVisible(key, false))
        return false;
    const bool listed = m_context.layers.tree(ViewKind::Globe).hasLayer(key);
    const bool removed = IsTiandituTerrainLayerId(key)
                             ? takeTerrainOff(TerrainBand::Undecided)
                             : scene().removeLayer(GlobeSceneLayerName(key));
    m_context.layers.dropLayerItem(key);
    if (listed || removed)
        m_context.messages.appendLog(
            QString("已删除图层：%1").arg(ImagerySources().findSource(key)->name));
    return listed || removed;
}

bool OnlineLayerController::setOnlineLayerVisible(const QString& key, bool visible)
{
    const bool isTerrain = IsTiandituTerrainLayerId(key);
    const QString name = GlobeSceneLayerName(key);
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
            m_context.layers.tree(ViewKind::Globe).hasLayer(key));
}

void OnlineLayerController::restoreDefaultLayers()
{
    if (scene().addVisibleImageryLayers())
        m_context.messages.appendLog("已按图源配置加载默认在线图层");
}

void OnlineLayerController::restoreGlobeOnlineLayers(const LayerRestorePlan& plan)
{
    for (const OnlineLayerRestoreItem& item : plan.onlineLayers) {
        if (item.isTiandituTerrain) {
            if (item.visible)
                scheduleTiandituTerrainConnect(RestMs);
        } else if (!scene().setLayerVisible(item.key, item.visible) && item.visible &&
                   !scene().addSourceLayer(item.key)) {
            m_context.messages.appendLog(QString("图层恢复失败：%1").arg(item.name));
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
    if (!scene().addElevationLayer(TiandituTerrainLayerId))
        return m_context.messages.appendLog("天地图真实地形暂未接通。");
    scene().moveLayerToBottom(TiandituTerrainSceneName);
    scene().setTiandituRemoteFetchSuspended(false);

    const auto band = level < FirstFineTerrainLevel ? TerrainBand::Coarse : TerrainBand::Fine;
    if (std::exchange(m_terrainBand, band) != band)
        scene().invalidateLayerTiles(TiandituTerrainSceneName);
    m_context.messages.appendLog(
        QString("已接通图层：%1").arg(ImagerySources().findSource(TiandituTerrainLayerId)->name));
}

} // namespace Terrolan
