#pragma once

#include "tiles/Terrain.h"

#include <osg/observer_ptr>

namespace Terrolan {

/// What the features on the globe lie on. Places are given by the ellipsoid's normal there.
struct GlobeGround {
    osg::observer_ptr<const Globe::Terrain> terrain;
    osg::observer_ptr<osg::Group> models;

    /// How high the ground is: that of the terrain, or of a model above it. Nothing where the globe
    /// is bare, with neither heights nor a model.
    std::optional<double> heightAt(const osg::Vec3d& up) const;
};

/// Of the highest surface that the visible models have there; nothing beside them and in their
/// holes.
std::optional<double> ModelHeightAt(osg::Group& models, const osg::Vec3d& up);

} // namespace Terrolan
