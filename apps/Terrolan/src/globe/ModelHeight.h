#pragma once

#include <osg/Group>

#include <optional>

namespace Terrolan {

/// Of the surface of the model that lies in this direction from the earth's centre; where it has a
/// hole, of the model's middle. Nothing where no visible model is near.
std::optional<double> ModelHeightAt(osg::Group& models, const osg::Vec3d& up);

} // namespace Terrolan
