#pragma once

#include "tiles/Terrain.h"

namespace Globe {

/// A map in a scene: its terrain, and whatever else is added at geocentric positions.
class MapNode : public osg::Group {
public:
    explicit MapNode(std::shared_ptr<Map> map) : m_map(map), m_terrain(new Terrain(map))
    {
        addChild(m_terrain);
    }

    Map& map() const { return *m_map; }
    Terrain& terrain() const { return *m_terrain; }

private:
    std::shared_ptr<Map> m_map;
    osg::ref_ptr<Terrain> m_terrain;
};

} // namespace Globe
