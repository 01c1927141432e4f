#pragma once

#include "planar/OverlayGeometry.h"
#include "planar/TexturePlan.h"

namespace Terrolan {

/// One image on the map, blended over what lies in lower render bins.
class RasterQuad {
public:
    explicit RasterQuad(const std::string& name);

    osg::Node* node() const { return m_quad.transform; }
    void setRenderBin(int renderBin);
    /// The image shows the plan's window.
    void show(osg::Image& image, const TexturePlan& plan);

private:
    LocalGeometry m_quad;
};

} // namespace Terrolan
