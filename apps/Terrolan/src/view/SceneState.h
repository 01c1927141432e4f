#pragma once

#include <osg/Geometry>
#include <osg/Texture2D>

// Small settings of scene nodes that all views need.
namespace Terrolan {

void SetNodeVisible(osg::Node& node, bool visible);
void SetFloatUniform(osg::StateSet& state, const char* name, float value);
void UseBufferObjects(osg::Geometry& geometry);

/// At the image's own size, filtered linearly and not repeated.
osg::ref_ptr<osg::Texture2D> MakeSmoothTexture(osg::Image& image);

} // namespace Terrolan
