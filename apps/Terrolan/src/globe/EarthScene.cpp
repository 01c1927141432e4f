#include "globe/EarthScene.h"

#include "FailWith.h"
#include "GdalSetup.h"
#include "app/Log.h"
#include "app/ProgramFolders.h"
#include "globe/LocalJqtElevationLayer.h"
#include "globe/TiandituElevationLayer.h"
#include "imagery/ImagerySource.h"
#include "layers/GlobeLayerOrder.h"
#include "layers/LayerPaths.h"
#include "map/GdalRasters.h"
#include "map/TileLayers.h"

#include <QDir>
#include <osgDB/Registry>

#include <ranges>

namespace Terrolan {

namespace {

using JqShared::Log;

const QByteArray UserAgent = "Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36";

void AddSearchPaths(const QString& home)
{
    const auto append = [](osgDB::FilePathList& list, const QStringList& folders) {
        for (const QString& folder : folders)
            if (const std::string path = QFile::encodeName(folder).toStdString();
                std::ranges::find(list, path) == list.end())
                list.push_back(path);
    };
    osgDB::Registry* registry = osgDB::Registry::instance();
    append(registry->getDataFilePathList(), {home, home + "/data", ".", "./data"});
    const QString plugins = home + "/osgPlugins-3.6.5";
    append(registry->getLibraryFilePathList(), {home, plugins});
    if (const QString nested = plugins + "/osgPlugins-3.6.5"; QDir(nested).exists())
        append(registry->getLibraryFilePathList(), {nested});
}

bool IsAnnotation(const ImagerySource& source)
{
    return source.id.endsWith("_cia", Qt::CaseInsensitive) ||
           source.id.endsWith("_cva", Qt::CaseInsensitive) || source.name.contains("注记") ||
           source.name.contains("标签");
}

std::shared_ptr<Globe::Layer> MakeImageLayer(const ImagerySource& source,
                                             const QString& cacheFolder)
{
    Globe::TileSourceOptions options{source.url, source.profile, {}, cacheFolder};
    if (source.type == "xyz") {
        if (source.id.contains("tianditu"))
            options.headers = {{"Referer", ImagerySources().services().referer.toUtf8()},
                               {"User-Agent", UserAgent}};
        return std::make_shared<Globe::XYZImageLayer>(options);
    }
    if (source.type == "tms")
        return std::make_shared<Globe::TMSImageLayer>(options);
    if (source.type == "gdal")
        return std::make_shared<Globe::GDALImageLayer>(source.url);
    return nullptr;
}

Globe::GeoExtent OrWorld(const Globe::GeoExtent& extent)
{
    return extent.isValid() ? extent : Globe::GeoExtent::world();
}

} // namespace

EarthScene::EarthScene() = default;

EarthScene::~EarthScene()
{
    shutdown();
}

bool EarthScene::initialize(const QString& earthFile,
                            std::function<void(const QString& host, int code)> refused)
{
    if (m_mapNode)
        return true;
    JqGdal::EnsureGdalReady();
    Globe::HttpClient::configure({.userAgent = UserAgent, .refused = std::move(refused)});
    const QString home = JqShared::ProgramDirectory();
    const QString cache = home + "/cache/earth";
    m_cacheFolder = QDir().mkpath(cache) && QFileInfo(cache).isWritable() ? cache : QString();
    AddSearchPaths(home);

    const auto map = Globe::Map::read(earthFile);
    if (!map)
        return false;
    m_mapNode = new Globe::MapNode(map);
    m_mapNode->addChild(m_overlay);
    m_overlay->setTerrain(&m_mapNode->terrain());
    return true;
}

void EarthScene::shutdown()
{
    if (!m_mapNode)
        return;
    Log::WriteLog("地球场景关闭：开始");
    Log::WriteLog("地球场景关闭：已记录地形任务队列");
    Log::WriteLog("地球场景关闭：暂停图层运行时请求");
    setTiandituRemoteFetchSuspended(true);
    Log::WriteLog("地球场景关闭：取消 osgEarth 后台任务");
    m_mapNode->terrain().cancelJobs();
    m_mapNode->removeChild(m_overlay);
    m_tianditu = nullptr;
    m_mapNode = nullptr;
    Log::WriteLog("地球场景关闭：完成");
}

bool EarthScene::openAndAdd(std::shared_ptr<Globe::Layer> layer, const QString& name)
{
    if (!m_mapNode || !layer || !layer->open().isOk())
        return false;
    layer->setName(name);
    m_mapNode->map().addLayer(std::move(layer));
    return true;
}

bool EarthScene::addImageryLayer(const QString& key)
{
    const ImagerySource* source = ImagerySources().findSource(key);
    const auto layer = source ? MakeImageLayer(*source, m_cacheFolder) : nullptr;
    if (!layer)
        return false;
    layer->setOpacity(float(source->opacity));
    return openAndAdd(layer, key);
}

bool EarthScene::addSourceLayer(const QString& key)
{
    const ImagerySource* source = ImagerySources().findSource(key);
    const bool isTerrain =
        source && source->type == "tms" && ImagerySourceCategory(*source) == "elevation";
    return isTerrain ? addElevationLayer(key) : addImageryLayer(key);
}

bool EarthScene::addVisibleImageryLayers()
{
    if (!m_mapNode)
        return false;
    QList<ImagerySource> visible = ImagerySources().visibleSources();
    if (visible.isEmpty())
        addDefaultBasemap();
    std::ranges::stable_partition(visible, std::not_fn(IsAnnotation));
    bool allAdded = true;
    for (const ImagerySource& source : visible)
        if (source.id != TiandituTerrainKey)
            allAdded &= addSourceLayer(source.id);
    return allAdded;
}

void EarthScene::addDefaultBasemap()
{
    const QString host = ImagerySources().services().fallbackHost;
    if (!host.isEmpty())
        openAndAdd(MakeImageLayer({.type = "xyz",
                                   .url = host + "/rastertiles/voyager/{z}/{x}/{y}.png",
                                   .profile = "spherical-mercator"},
                                  m_cacheFolder),
                   "Fallback");
}

bool EarthScene::addElevationLayer(const QString& key)
{
    const ImagerySource* source = ImagerySources().findSource(key);
    if (!source)
        return false;
    if (key == TiandituTerrainKey)
        return ensureTiandituElevationLayer() && setLayerVisible(TiandituTerrainSceneName, true);
    return openAndAdd(std::make_shared<Globe::TMSElevationLayer>(Globe::TileSourceOptions{
                          source->url, source->profile, {}, m_cacheFolder}),
                      key);
}

bool EarthScene::ensureTiandituElevationLayer()
{
    if (hasLayer(TiandituTerrainSceneName))
        return true;
    const auto layer =
        m_tianditu ? m_tianditu
                   : std::make_shared<TiandituElevationLayer>(TiandituElevationLayer::Options{
                         .token = ImagerySources().defaultKey(),
                         .host = ImagerySources().services().terrainHost,
                         .referer = ImagerySources().services().referer});
    if (!openAndAdd(layer, TiandituTerrainSceneName))
        return false;
    m_tianditu = layer;
    return true;
}

bool EarthScene::setTiandituRemoteFetchSuspended(bool suspended)
{
    if (m_tianditu)
        m_tianditu->setRemoteFetchSuspended(suspended);
    return m_tianditu != nullptr;
}

QString EarthScene::localJqtElevationLayerName(const QString& path)
{
    return GlobeSceneLayerName({ViewKind::Globe, LayerKind::Terrain, CleanLayerPath(path)});
}

bool EarthScene::addLocalJqtElevationLayer(const QString& path, QString* error)
{
    if (!m_mapNode)
        return FailWith(error, "地球场景未初始化");
    const QString name = localJqtElevationLayerName(path);
    if (hasLayer(name) && !isLocalJqtOutdated(path))
        return true;
    const auto layer = std::make_shared<LocalJqtElevationLayer>();
    layer->setFilePath(path);
    if (const Globe::Status status = layer->open(); !status.isOk())
        return FailWith(error, status.message);
    removeLayer(name);
    return openAndAdd(layer, name);
}

bool EarthScene::isLocalJqtOutdated(const QString& path) const
{
    const auto* loaded =
        dynamic_cast<LocalJqtElevationLayer*>(findLayer(localJqtElevationLayerName(path)));
    return loaded && loaded->isOutdated();
}

Globe::Layer* EarthScene::findLayer(const QString& name) const
{
    if (m_mapNode)
        for (const auto& layer : m_mapNode->map().layers())
            if (layer->name() == name)
                return layer.get();
    return nullptr;
}

bool EarthScene::setLayerVisible(const QString& name, bool visible)
{
    Globe::Layer* layer = findLayer(name);
    if (layer)
        layer->setVisible(visible);
    return layer;
}

bool EarthScene::removeLayer(const QString& name)
{
    Globe::Layer* layer = findLayer(name);
    if (!layer)
        return false;
    layer->close();
    m_mapNode->map().removeLayer(layer);
    return true;
}

bool EarthScene::moveLayerToBottom(const QString& name)
{
    const Globe::Layer* layer = findLayer(name);
    if (layer)
        m_mapNode->map().moveLayer(layer, 0);
    return layer;
}

bool EarthScene::applyLayerOrder(const QStringList& names)
{
    if (!m_mapNode)
        return false;
    Globe::Map& map = m_mapNode->map();
    bool anyFound = false;
    for (const QString& name : names | std::views::reverse) {
        const auto fromTop = map.layers() | std::views::reverse;
        const auto found = std::ranges::find(fromTop, name, &Globe::Layer::name);
        if (found != fromTop.end()) {
            map.moveLayer(found->get(), map.layers().size() - 1);
            anyFound = true;
        }
    }
    return anyFound;
}

void EarthScene::invalidateLayerRegion(const QString& name, const Globe::GeoExtent& extent,
                                       int minLevel, int maxLevel)
{
    const Globe::Layer* layer = findLayer(name);
    if (!layer || !layer->coverage())
        return;
    if (const auto region = OrWorld(extent).intersection(layer->coverage()->extent);
        region.isValid())
        m_mapNode->terrain().invalidate(layer, region, minLevel, maxLevel);
}

} // namespace Terrolan
