#pragma once

#include "layers/LayerId.h"
#include "planar/MapViewport.h"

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
    void removeTiles(const LayerId& id);
    bool setLayerVisible(const LayerId& id, bool visible);
    bool removeLayer(const LayerId& id);
    std::optional<MapExtent> planarExtent(const LayerId& id) const;
    bool zoomToPlanarOsgb(const LayerId& id, const QString& label);
    bool zoomToProjectedOsgb(const LayerId& id, const QString& label);
    void applyPlanarOrder();

    WorkbenchContext& m_context;
    std::map<LayerId, Tiles> m_layers;
    std::map<LayerId, std::string> m_systems; // that their metadata declare
};

} // namespace Terrolan
