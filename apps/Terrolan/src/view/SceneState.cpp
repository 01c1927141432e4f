#include "view/SceneState.h"

namespace Terrolan {

void SetNodeVisible(osg::Node& node, bool visible)
{
    node.setNodeMask(visible ? ~0u : 0u);
}

void SetFloatUniform(osg::StateSet& state, const char* name, float value)
{
    state.getOrCreateUniform(name, osg::Uniform::FLOAT)->set(value);
}

void UseBufferObjects(osg::Geometry& geometry)
{
    geometry.setUseDisplayList(false);
    geometry.setUseVertexBufferObjects(true);
}

osg::ref_ptr<osg::Texture2D> MakeSmoothTexture(osg::Image& image)
{
    const osg::ref_ptr texture = new osg::Texture2D(&image);
    texture->setFilter(osg::Texture::MIN_FILTER, osg::Texture::LINEAR);
    texture->setFilter(osg::Texture::MAG_FILTER, osg::Texture::LINEAR);
    texture->setWrap(osg::Texture::WRAP_S, osg::Texture::CLAMP_TO_EDGE);
    texture->setWrap(osg::Texture::WRAP_T, osg::Texture::CLAMP_TO_EDGE);
    texture->setResizeNonPowerOfTwoHint(false);
    return texture;
}

} // namespace Terrolan
