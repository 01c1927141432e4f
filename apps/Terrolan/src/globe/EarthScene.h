#pragma once

#include "MapNode.h"
#include "globe/GlobeOverlay.h"

namespace Terrolan {

class TiandituElevationLayer;

/// What the globe shows: its map with the online and local layers, and the vector overlay. Layers
/// go by their exact names (see `GlobeSceneLayerName`); of two namesakes the lower is meant. Before
/// `initialize` and after `shutdown` only the overlay can be set. GUI thread only.
class EarthScene {
public:
    EarthScene();
    ~EarthScene();

    /// True when it has succeeded, now or before.
    /// `refused` hears on another thread of every tile that a server refuses.
    bool initialize(const QString& earthFile,
                    std::function<void(const QString& host, int code)> refused = {});
    /// Stops the loaders, waiting at most 500 ms, and releases the map.
    void shutdown();
    Globe::MapNode* mapNode() const { return m_mapNode; }
    QString sceneTitle() const { return m_mapNode ? "osgEarth Scene" : "Earth Scene"; }

    /// Of a configured source, on top. False for an unknown key or type, and for a source that
    /// can't be opened. Whether its server answers isn't waited for.
    bool addImageryLayer(const QString& key);
    /// As heights when it is a TMS that the tree files under them, else as a picture.
    bool addSourceLayer(const QString& key);
    /// All visible sources, with the annotations on top; the fallback basemap when there is none.
    bool addVisibleImageryLayers();
    void addDefaultBasemap();

    /// The Tianditu terrain, or any other source as a TMS of heights.
    bool addElevationLayer(const QString& key);
    /// False without a token.
    bool ensureTiandituElevationLayer();
    bool setTiandituRemoteFetchSuspended(bool suspended);

    static QString localJqtElevationLayerName(const QString& path);
    /// True also when the package is there already; it is read anew if its file has changed.
    bool addLocalJqtElevationLayer(const QString& path, QString* error = nullptr);
    /// Whether this package's file has changed since it was read.
    bool isLocalJqtOutdated(const QString& path) const;

    bool hasLayer(const QString& name) const { return findLayer(name); }
    Globe::Layer* findLayer(const QString& name) const;
    bool setLayerVisible(const QString& name, bool visible);
    bool removeLayer(const QString& name);
    bool moveLayerToBottom(const QString& name);
    /// Puts these on top of all others, the first one highest. True when any was found.
    bool applyLayerOrder(const QStringList& names);

    /// These have the layer asked again. The globe follows added, removed, moved, shown and hidden
    /// layers by itself. An invalid extent stands for the whole earth.
    void invalidateLayerRegion(const QString& name, const Globe::GeoExtent& extent, int minLevel,
                               int maxLevel);
    void invalidateLayerTiles(const QString& name) { invalidateLayerRegion(name, {}, 0, INT_MAX); }

    /// Cheap enough for every mouse move: only what has changed is rebuilt.
    void setConstraintLines(GlobeOverlayData data) { m_overlay->setData(std::move(data)); }
    void setModels(osg::Group& models) { m_overlay->setModels(&models); }
    void setConstraintCursor(const osg::Vec3d& position, bool shown)
    {
        m_overlay->setCursor({position, shown});
    }
    const GlobeOverlay& overlay() const { return *m_overlay; }

private:
    bool openAndAdd(std::shared_ptr<Globe::Layer> layer, const QString& name);

    osg::ref_ptr<Globe::MapNode> m_mapNode;
    osg::ref_ptr<GlobeOverlay> m_overlay = new GlobeOverlay;
    /// Kept, with its cache, while it isn't in the map.
    std::shared_ptr<TiandituElevationLayer> m_tianditu;
    QString m_cacheFolder;
};

} // namespace Terrolan
