#pragma once

#include "planar/OverlayGeometry.h"
#include "planar/TexturePlan.h"

#include <osg/Texture2D>

namespace Terrolan {

/// A texture with the window that it shows.
struct RasterPicture {
    TexturePlan plan;
    osg::ref_ptr<osg::Texture2D> texture;
};

/// One picture on the map, blended over what lies in lower render bins.
class RasterQuad {
public:
    explicit RasterQuad(const std::string& name);

    osg::Node* node() const { return m_quad.transform; }
    void setRenderBin(int renderBin);
    /// For a picture that fades out at its edges. It is then drawn twice: opaque beneath all fading
    /// ones, and once more as it is. So an edge fades into the neighbour where there is one, and
    /// never into the void.
    void setFading(bool fades);
    void show(const RasterPicture& picture);
    /// All but the ground that the other picture of the same raster covers.
    void showAround(const RasterPicture& picture, const TexturePlan& other);
    void hide();

private:
    void show(const RasterPicture& picture, GLenum mode, const std::vector<osg::Vec2d>& corners);

    LocalGeometry m_quad;
    const osg::ref_ptr<osg::Geometry> m_beneath = MakeOverlayGeometry();
};

} // namespace Terrolan
