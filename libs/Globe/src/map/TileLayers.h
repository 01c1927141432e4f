#pragma once

#include "map/Layer.h"
#include "map/TileMap.h"
#include "net/TileFetcher.h"

// Layers whose tiles are files, on a web server or in a folder.
namespace Globe {

struct TileSourceOptions {
    QString url;
    /// See `ProfileNamed`. Empty: web mercator for XYZ, what the tile map says for TMS.
    QString profile;
    HttpHeaders headers;
    /// Empty: nothing is kept on disk.
    QString cacheFolder;
};

/// The address holds {z}, {x} and {y}; rows count from the north.
class XYZImageLayer final : public ImageLayer {
public:
    explicit XYZImageLayer(TileSourceOptions options);

    bool isOnline() const override { return IsWebAddress(m_options.url); }
    QImage createImage(const TileKey& key, TileRequest& request) override;

private:
    Status openImplementation() override;

    const TileSourceOptions m_options;
    const TileFetcher m_fetcher;
};

/// A Tile Map Service: the address is that of the tile map's XML. One on the web is read by a
/// loader, so that a dead server holds nobody up.
class TileMapSource {
public:
    explicit TileMapSource(TileSourceOptions options);

    bool isOnline() const { return IsWebAddress(m_options.url); }
    Status open();
    void readTileMap(TileRequest& request);
    /// Null until it has been read.
    std::shared_ptr<const TileMap> tileMap() const;
    bool fetch(const TileKey& key, const TileFetcher::Decoder& decode, TileRequest& request) const;

private:
    const TileSourceOptions m_options;
    const TileFetcher m_fetcher;
    mutable std::mutex m_mutex;
    std::shared_ptr<const TileMap> m_tileMap;
};

class TMSImageLayer final : public ImageLayer {
public:
    explicit TMSImageLayer(TileSourceOptions options) : m_source(std::move(options)) {}

    bool isOnline() const override { return m_source.isOnline(); }
    void findCoverage(TileRequest& request) override;
    QImage createImage(const TileKey& key, TileRequest& request) override;

private:
    Status openImplementation() override;
    void takeCoverage();

    TileMapSource m_source;
};

/// Its tiles are GeoTIFF or PNG grids of heights whose outer samples lie on the tile's edges.
class TMSElevationLayer final : public ElevationLayer {
public:
    explicit TMSElevationLayer(TileSourceOptions options) : m_source(std::move(options)) {}

    bool isOnline() const override { return m_source.isOnline(); }
    void findCoverage(TileRequest& request) override;
    GeoHeightField createHeightFieldImplementation(const TileKey& key,
                                                   TileRequest& request) override;

private:
    Status openImplementation() override;
    void takeCoverage();

    TileMapSource m_source;
};

} // namespace Globe
