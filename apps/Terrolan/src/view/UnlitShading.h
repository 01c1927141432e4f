#pragma once

#include <osg/Node>

namespace Terrolan {

/// Oblique models carry their light in their textures. This gives each textured geometry a program
/// that shows one texture, or the product of two, without lighting. An update callback, installed
/// once, does the same for the finer tiles that join later. GUI thread only; null is ignored.
void InstallOsgbUnlitShading(osg::Node* model);

} // namespace Terrolan
