#pragma once

#include <QList>
#include <QMap>
#include <QString>

class QJsonObject;

namespace Terrolan {

/// An online map layer of "imagery_sources.json". The fields are named as in the file.
struct ImagerySource {
    QString id;   // the source's key, also in its layer's id
    QString name; // also the name of its layer on the globe
    QString type; // "xyz", "tms" or "gdal"
    QString url;
    QString subdomains;
    QString layer;
    QString style;
    QString tile_matrix_set;
    QString format;
    QString profile;
    bool visible = false;
    double opacity = 1;
    int max_level = -1; // -1: not configured
};

/// The one source that gives heights.
inline const QString TiandituTerrainKey = "tianditu_ter";

/// What the file says about the services that aren't listed as sources.
struct OnlineServices {
    QString referer; // "referer": the origin that the Tianditu token is registered for
    QString terrainHost = "https://t{s}.tianditu.gov.cn";   // "terrain_host"
    QString fallbackHost = "https://basemaps.cartocdn.com"; // "fallback_host"; empty: no basemap
};

struct ImagerySourceConfig {
    QString defaultKey; // the token of the Tianditu services
    OnlineServices services;
    QList<ImagerySource> sources;
    QString error;
    bool ok = false;
};

ImagerySource ParseImagerySource(const QJsonObject& object);
/// Sources without an id are left out; a file without any other is a failure.
ImagerySourceConfig LoadImagerySourceConfig(const QString& path);

/// "elevation", "annotation" or "imagery".
QString ImagerySourceCategory(const ImagerySource& source);
/// The deepest tile level, configured or customary; -1 when there is none.
int EffectiveImageryMaxLevel(const ImagerySource& source);

/// The configured sources and which of them are visible now. GUI thread only.
class ImagerySourceManager {
public:
    static ImagerySourceManager& instance();

    /// Replaces all sources; of two with one id the later counts. A failure changes nothing.
    bool loadConfig(const QString& path, QString* error = nullptr);

    /// Null for an unknown key. Use it at once.
    const ImagerySource* findSource(const QString& key) const;
    QString defaultKey() const { return m_defaultKey; }
    const OnlineServices& services() const { return m_services; }
    /// Both in the order of their keys.
    QList<ImagerySource> allSources() const { return m_sources.values(); }
    QList<ImagerySource> visibleSources() const;

    /// False for an unknown key.
    bool setSourceVisible(const QString& key, bool visible);

private:
    QMap<QString, ImagerySource> m_sources;
    QString m_defaultKey;
    OnlineServices m_services;
};

inline ImagerySourceManager& ImagerySources()
{
    return ImagerySourceManager::instance();
}

} // namespace Terrolan
