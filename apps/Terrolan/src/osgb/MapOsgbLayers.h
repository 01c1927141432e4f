#pragma once

#include "planar/MapViewport.h"
#include "view/ViewKind.h"

#include <QString>
#include <osg/Node>

#include <map>
#include <optional>

namespace Terrolan {

struct ReadModel;
struct WorkbenchContext;

/// The oblique models of the planar and the projected view, in the dataset's own coordinates.
class MapOsgbLayers {
public:
    explicit MapOsgbLayers(WorkbenchContext& context);

    /// The layer replaces an earlier one of that model, and the view goes to it. The log names root
    /// tiles that can't be read; when none can, the reason is thrown.
    void loadPlanarOsgb(const ReadModel& read);
    void loadProjectedOsgb(const ReadModel& read);

private:
    using Tiles = std::vector<osg::ref_ptr<osg::Node>>;
    struct LoadTexts;

    void load(ViewKind view, const ReadModel& read, const LoadTexts& texts);
    osg::ref_ptr<osg::Node> addTile(ViewKind view, osg::Node& tile, const osg::Vec3d& origin);
    void removeTiles(const QString& id);
    bool setLayerVisible(const QString& id, bool visible);
    bool removeLayer(const QString& id);
    std::optional<MapExtent> planarExtent(const QString& id) const;
    bool zoomToPlanarOsgb(const QString& id, const QString& label);
    bool zoomToProjectedOsgb(const QString& id, const QString& label);
    void applyPlanarOrder();

    WorkbenchContext& m_context;
    std::map<QString, Tiles> m_layers;
};

} // namespace Terrolan
