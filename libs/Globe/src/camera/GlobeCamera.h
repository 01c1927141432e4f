#pragma once

#include "geo/Geodesy.h"

#include <osg/Camera>

// For a perspective camera whose children are a geocentric scene.
namespace Globe {

/// Ends the camera's depth range at the horizon. Otherwise anything on the far side of the earth
/// pushes the near plane out, which then cuts the ground away.
void LimitDepthToHorizon(osg::Camera& camera);

/// The first ground or model on a line. Skirts and other nodes of `UnpickableMask` don't count.
std::optional<GeoPoint> PickAlong(osg::Node& scene, const osg::Vec3d& from, const osg::Vec3d& to);

/// What is seen at a point of the picture; both coordinates run from -1 to 1, rightwards and up.
std::optional<GeoPoint> PickAt(osg::Camera& camera, double x, double y);

} // namespace Globe
