#pragma once

#include "map/Layer.h"

#include <QUrl>

#include <map>

namespace Globe {

/// What the XML of a Tile Map Service says about one of the two global profiles.
struct TileMap {
    Coverage coverage;
    std::map<int, QUrl> folders; // by level
    QString extension;

    /// `address` is where the XML came from; `profile` overrides what it says. Nothing when it
    /// names no tiles. A map from the web can't name local files.
    static std::optional<TileMap> parse(const QByteArray& xml, const QString& address,
                                        std::optional<Profile> profile);

    /// Empty when the map has no such level. The service counts rows from the south.
    QString addressOf(const TileKey& key) const;
};

} // namespace Globe
