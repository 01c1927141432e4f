#include "imagery/ImagerySource.h"

#include "FailWith.h"
#include "imagery/ConfigFile.h"

#include <QDebug>
#include <QJsonArray>

namespace Terrolan {

ImagerySource ParseImagerySource(const QJsonObject& object)
{
    const auto text = [&](const char* key) { return object[key].toString().trimmed(); };
    return {.id = text("id"),
            .name = text("name"),
            .type = text("type"),
            .url = text("url"),
            .subdomains = text("subdomains"),
            .layer = text("layer"),
            .style = text("style"),
            .tile_matrix_set = text("tile_matrix_set"),
            .format = text("format"),
            .profile = text("profile"),
            .visible = object["visible"].toBool(),
            .opacity = object["opacity"].toDouble(1),
            .max_level = object["max_level"].toInt(-1)};
}

ImagerySourceConfig LoadImagerySourceConfig(const QString& path)
{
    ImagerySourceConfig config;
    const auto file = ReadConfigObject(path, "图源配置解析失败：%1", &config.error);
    if (!file)
        return config;
    config.defaultKey = file->value("default_key").toString().trimmed();
    const auto setting = [&](const char* key, QString& value) {
        value = file->value(key).toString(value).trimmed();
    };
    setting("referer", config.services.referer);
    setting("terrain_host", config.services.terrainHost);
    setting("fallback_host", config.services.fallbackHost);
    for (const QJsonValue element : file->value("sources").toArray())
        if (const ImagerySource source = ParseImagerySource(element.toObject());
            !source.id.isEmpty())
            config.sources << source;
    config.ok = !config.sources.isEmpty();
    if (!config.ok)
        config.error = QString("图源配置为空：%1").arg(path);
    return config;
}

QString ImagerySourceCategory(const ImagerySource& source)
{
    if (source.id == TiandituTerrainKey || source.name.contains("地形") ||
        source.name.contains("高程"))
        return "elevation";
    if (source.id.endsWith("_cia", Qt::CaseInsensitive) ||
        source.id.endsWith("_cva", Qt::CaseInsensitive) || source.name.contains("注记") ||
        source.name.contains("标记"))
        return "annotation";
    return "imagery";
}

int EffectiveImageryMaxLevel(const ImagerySource& source)
{
    if (source.max_level >= 0)
        return source.max_level;
    if (source.id == "osm")
        return 19;
    if (source.id.startsWith("tianditu_") || source.type == "xyz" || source.type == "tms")
        return 18;
    return -1;
}

ImagerySourceManager& ImagerySourceManager::instance()
{
    static ImagerySourceManager manager;
    return manager;
}

bool ImagerySourceManager::loadConfig(const QString& path, QString* error)
{
    const ImagerySourceConfig config = LoadImagerySourceConfig(path);
    if (!config.ok)
        return FailWith(error, config.error);
    m_defaultKey = config.defaultKey;
    m_services = config.services;
    m_sources.clear();
    for (const ImagerySource& source : config.sources)
        m_sources.insert(source.id, source);
    qInfo() << "[ImagerySourceManager] loaded" << m_sources.size() << "sources from" << path;
    return true;
}

const ImagerySource* ImagerySourceManager::findSource(const QString& key) const
{
    const auto found = m_sources.find(key);
    return found == m_sources.end() ? nullptr : &*found;
}

QList<ImagerySource> ImagerySourceManager::visibleSources() const
{
    QList<ImagerySource> sources = allSources();
    sources.removeIf([](const ImagerySource& source) { return !source.visible; });
    return sources;
}

bool ImagerySourceManager::setSourceVisible(const QString& key, bool visible)
{
    const auto found = m_sources.find(key);
    if (found == m_sources.end())
        return false;
    found->visible = visible;
    return true;
}

} // namespace Terrolan
