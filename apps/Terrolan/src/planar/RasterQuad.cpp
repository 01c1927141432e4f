#include "planar/RasterQuad.h"

#include "raster/RasterFootprint.h"
#include "view/SceneState.h"
#include "view/ShaderProgram.h"

#include <osg/BlendFunc>
#include <osg/Texture2D>

namespace Terrolan {

namespace {

constexpr const char* VertexShader = R"(#version 330
in vec4 osg_Vertex;
in vec4 osg_MultiTexCoord0;
uniform mat4 osg_ModelViewProjectionMatrix;
out vec2 v_texCoord;
void main() {
  gl_Position = osg_ModelViewProjectionMatrix * osg_Vertex;
  v_texCoord = osg_MultiTexCoord0.st;
}
)";

constexpr const char* FragmentShader = R"(#version 330
in vec2 v_texCoord;
uniform sampler2D baseTexture;
out vec4 fragColor;
void main() {
  fragColor = texture(baseTexture, v_texCoord);
}
)";

/// Texture coordinates, in the order of a triangle fan.
const osg::Vec2f Corners[] = {{0, 1}, {1, 1}, {1, 0}, {0, 0}};

osg::Program* PlanarImageProgram()
{
    static const auto program = MakeProgram(VertexShader, FragmentShader);
    return program;
}

} // namespace

RasterQuad::RasterQuad(const std::string& name) : m_quad(name.c_str(), name.c_str())
{
    osg::StateSet* state = m_quad.geometry->getOrCreateStateSet();
    state->setMode(GL_LIGHTING, osg::StateAttribute::OFF);
    state->setMode(GL_DEPTH_TEST, osg::StateAttribute::OFF);
    state->setAttributeAndModes(
        new osg::BlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA));
    state->setAttributeAndModes(PlanarImageProgram());
    state->addUniform(new osg::Uniform("baseTexture", 0));
    state->setNestRenderBins(false);
}

void RasterQuad::setRenderBin(int renderBin)
{
    m_quad.geometry->getStateSet()->setRenderBinDetails(renderBin, "RenderBin",
                                                        osg::StateSet::OVERRIDE_RENDERBIN_DETAILS);
}

void RasterQuad::show(osg::Image& image, const TexturePlan& plan)
{
    const MapExtent extent = plan.extent();
    const osg::Vec2d centre((extent.minX + extent.maxX) / 2, (extent.minY + extent.maxY) / 2);
    m_quad.setOrigin({centre.x(), centre.y()});
    const JqDomain::GeoTransform place =
        JqAlgorithm::PlaceOfSamples(plan.level.place(), plan.window, 1, 1);
    osg::ref_ptr vertices = new osg::Vec3Array;
    for (const osg::Vec2f& corner : Corners) {
        const auto [east, north] = JqDomain::ApplyGeoTransform(place, corner.x(), corner.y());
        vertices->push_back({float(east - centre.x()), float(north - centre.y()), 0});
    }

    osg::Geometry& geometry = *m_quad.geometry;
    geometry.setVertexArray(vertices);
    geometry.setTexCoordArray(0, new osg::Vec2Array(4, Corners));
    if (geometry.getNumPrimitiveSets() == 0)
        geometry.addPrimitiveSet(new osg::DrawArrays(GL_TRIANGLE_FAN, 0, 4));
    geometry.getStateSet()->setTextureAttributeAndModes(0, MakeSmoothTexture(image));
}

} // namespace Terrolan
