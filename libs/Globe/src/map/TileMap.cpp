#include "map/TileMap.h"

#include "geo/Geodesy.h"
#include "net/TileFetcher.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QXmlStreamReader>

namespace Globe {

namespace {

struct TileSet {
    QString href;
    double unitsPerPixel = 0;
    int order = 0;
};

struct Document {
    QString system; // the reference system and the profile, as named
    GeoExtent bounds;
    int tileWidth = 0;
    QString extension;
    std::vector<TileSet> sets;
};

std::optional<Document> ReadDocument(const QByteArray& bytes)
{
    QXmlStreamReader xml(bytes);
    if (!xml.readNextStartElement() || xml.name() != u"TileMap")
        return std::nullopt;
    Document document;
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement)
            continue;
        const QXmlStreamAttributes attributes = xml.attributes();
        const auto text = [&](const char* name) { return attributes.value(name).toString(); };
        const auto number = [&](const char* name) { return text(name).toDouble(); };
        if (xml.name() == u"SRS") {
            document.system += xml.readElementText();
        } else if (xml.name() == u"TileSets") {
            document.system += " " + text("profile");
        } else if (xml.name() == u"BoundingBox") {
            document.bounds = {number("minx"), number("miny"), number("maxx"), number("maxy")};
        } else if (xml.name() == u"TileFormat") {
            document.tileWidth = text("width").toInt();
            document.extension = text("extension");
        } else if (xml.name() == u"TileSet") {
            document.sets.push_back(
                {text("href"), number("units-per-pixel"), text("order").toInt()});
        }
    }
    return xml.hasError() ? std::nullopt : std::optional(document);
}

std::optional<Profile> ProfileOf(const QString& system)
{
    const auto mentions = [&](const char* pattern) {
        return system.contains(
            QRegularExpression(pattern, QRegularExpression::CaseInsensitiveOption));
    };
    if (mentions("3857|3785|900913|41001|spherical-mercator|global-mercator"))
        return Profile::SphericalMercator;
    if (mentions("4326|4490|longlat|geodetic"))
        return Profile::GlobalGeodetic;
    return std::nullopt;
}

/// Mercator maps give their bounds in metres or in degrees, depending on the tool that made them.
GeoExtent InDegrees(const GeoExtent& bounds)
{
    if (!bounds.isValid())
        return GeoExtent::world();
    if (std::max({-bounds.west, -bounds.south, bounds.east, bounds.north}) <= 360)
        return bounds;
    const auto angle = [](double metres) { return metres / EquatorRadius; };
    const auto latitude = [&](double y) {
        return osg::RadiansToDegrees(std::atan(std::sinh(angle(y))));
    };
    return {osg::RadiansToDegrees(angle(bounds.west)), latitude(bounds.south),
            osg::RadiansToDegrees(angle(bounds.east)), latitude(bounds.north)};
}

/// `order` may count from the first set rather than from level 0, so the pixel size goes first.
double LevelOf(const TileSet& set, int tileWidth, Profile profile)
{
    const double rootWidth = profile == Profile::GlobalGeodetic ? 180 : 2 * osg::PI * EquatorRadius;
    const double tileUnits = set.unitsPerPixel * tileWidth;
    return tileUnits > 0 ? std::round(std::log2(rootWidth / tileUnits)) : set.order;
}

QUrl BaseOf(const QString& address)
{
    if (!IsWebAddress(address) && !address.startsWith("file:"))
        return QUrl::fromLocalFile(QFileInfo(address).absoluteFilePath());
    QUrl base(address);
    if (!base.path().endsWith(".xml", Qt::CaseInsensitive) && !base.path().endsWith('/'))
        base.setPath(base.path() + '/');
    return base;
}

} // namespace

std::optional<TileMap> TileMap::parse(const QByteArray& xml, const QString& address,
                                      std::optional<Profile> profile)
{
    const auto document = ReadDocument(xml);
    if (document && !profile)
        profile = ProfileOf(document->system);
    if (!document || !profile)
        return std::nullopt;

    TileMap map{.extension = document->extension};
    const QUrl base = BaseOf(address);
    for (const TileSet& set : document->sets) {
        const double level = LevelOf(set, document->tileWidth, *profile);
        QUrl folder =
            base.resolved(QUrl(set.href.isEmpty() ? QString::number(set.order) : set.href));
        // A key in the map's address is needed for its tiles too, but is for that host alone.
        if (!folder.hasQuery() && folder.authority() == base.authority())
            folder.setQuery(base.query());
        if (level >= 0 && level <= DeepestLevel &&
            IsWebAddress(folder.toString()) == IsWebAddress(address))
            map.folders[int(level)] = folder;
    }
    if (map.folders.empty())
        return std::nullopt;
    map.coverage = {*profile, map.folders.begin()->first, map.folders.rbegin()->first,
                    InDegrees(document->bounds)};
    return map;
}

QString TileMap::addressOf(const TileKey& key) const
{
    const auto folder = folders.find(key.level);
    if (folder == folders.end())
        return {};
    QUrl url = folder->second.adjusted(QUrl::StripTrailingSlash);
    const int rowFromSouth = (1 << key.level) - 1 - key.y;
    url.setPath(url.path() + QString("/%1/%2.").arg(key.x).arg(rowFromSouth) + extension);
    return url.toString(QUrl::FullyEncoded);
}

} // namespace Globe
