#include "planar/RasterQuad.h"

#include "raster/RasterFootprint.h"
#include "view/SceneState.h"
#include "view/ShaderProgram.h"

#include <osg/BlendFunc>

#include <algorithm>
#include <cmath>

namespace Terrolan {

namespace {

constexpr const char* QuadVertexShader = R"(#version 330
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

/// In shares of the picture's window, from its first pixel; as a triangle fan.
const std::vector<osg::Vec2d> WholePicture{{0, 1}, {1, 1}, {1, 0}, {0, 0}};

/// The smallest alpha that isn't a hole already counts as full.
constexpr const char* OpaqueFragmentShader = R"(#version 330
in vec2 v_texCoord;
uniform sampler2D baseTexture;
out vec4 fragColor;
void main() {
  vec4 color = texture(baseTexture, v_texCoord);
  fragColor = vec4(color.rgb, min(255.0 * color.a, 1.0));
}
)";

/// Deep enough to lie beneath every layer of the same kind.
constexpr int BeneathOffset = -500000;

void PrepareState(osg::Geometry& geometry, osg::Program* program)
{
    osg::StateSet* state = geometry.getOrCreateStateSet();
    state->setMode(GL_LIGHTING, osg::StateAttribute::OFF);
    state->setMode(GL_DEPTH_TEST, osg::StateAttribute::OFF);
    state->setAttributeAndModes(
        new osg::BlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA));
    state->setAttributeAndModes(program);
    state->addUniform(new osg::Uniform("baseTexture", 0));
    state->setNestRenderBins(false);
}

} // namespace

RasterQuad::RasterQuad(const std::string& name) : m_quad(name.c_str(), name.c_str())
{
    static const auto program = MakeProgram(QuadVertexShader, FragmentShader);
    static const auto opaqueProgram = MakeProgram(QuadVertexShader, OpaqueFragmentShader);
    PrepareState(*m_quad.geometry, program);
    PrepareState(*m_beneath, opaqueProgram);
    m_quad.geode->addDrawable(m_beneath);
    setFading(false);
}

void RasterQuad::setRenderBin(int renderBin)
{
    for (const auto& [geometry, bin] :
         {std::pair{m_quad.geometry, renderBin}, {m_beneath, renderBin + BeneathOffset}})
        geometry->getStateSet()->setRenderBinDetails(bin, "RenderBin",
                                                     osg::StateSet::OVERRIDE_RENDERBIN_DETAILS);
}

void RasterQuad::setFading(bool fades)
{
    SetNodeVisible(*m_beneath, fades);
}

void RasterQuad::show(const RasterPicture& picture)
{
    show(picture, GL_TRIANGLE_FAN, WholePicture);
}

void RasterQuad::showAround(const RasterPicture& picture, const TexturePlan& other)
{
    const JqDomain::GeoTransform place =
        JqAlgorithm::PlaceOfSamples(picture.plan.level.place(), picture.plan.window, 1, 1);
    const JqDomain::GeoTransform hole =
        JqAlgorithm::PlaceOfSamples(other.level.place(), other.window, 1, 1);
    // The two overlap by a texel of the finer one, so that no gap can open between them.
    const osg::Vec2d rim(std::min(1.0 / other.width, 0.5), std::min(1.0 / other.height, 0.5));
    std::vector<osg::Vec2d> frame;
    for (std::size_t i = 0; i <= WholePicture.size(); ++i) {
        const osg::Vec2d& outer = WholePicture[i % WholePicture.size()];
        const auto [east, north] =
            JqDomain::ApplyGeoTransform(hole, std::lerp(rim.x(), 1 - rim.x(), outer.x()),
                                        std::lerp(rim.y(), 1 - rim.y(), outer.y()));
        const auto [x, y] = JqAlgorithm::PixelAt(place, east, north);
        frame.push_back(outer);
        frame.emplace_back(std::clamp(x, 0.0, 1.0), std::clamp(y, 0.0, 1.0));
    }
    show(picture, GL_TRIANGLE_STRIP, frame);
}

void RasterQuad::hide()
{
    SetNodeVisible(*node(), false);
}

void RasterQuad::show(const RasterPicture& picture, GLenum mode,
                      const std::vector<osg::Vec2d>& corners)
{
    const MapExtent extent = picture.plan.extent();
    const osg::Vec2d centre((extent.minX + extent.maxX) / 2, (extent.minY + extent.maxY) / 2);
    m_quad.setOrigin(centre);
    const JqDomain::GeoTransform place =
        JqAlgorithm::PlaceOfSamples(picture.plan.level.place(), picture.plan.window, 1, 1);
    const osg::ref_ptr vertices = new osg::Vec3Array;
    const osg::ref_ptr texels = new osg::Vec2Array;
    for (const osg::Vec2d& corner : corners) {
        const auto [east, north] = JqDomain::ApplyGeoTransform(place, corner.x(), corner.y());
        vertices->push_back({float(east - centre.x()), float(north - centre.y()), 0});
        texels->push_back(osg::Vec2(corner));
    }

    for (const auto& geometry : {m_quad.geometry, m_beneath}) {
        geometry->setVertexArray(vertices);
        geometry->setTexCoordArray(0, texels);
        geometry->removePrimitiveSet(0, geometry->getNumPrimitiveSets());
        geometry->addPrimitiveSet(new osg::DrawArrays(mode, 0, int(corners.size())));
        geometry->getStateSet()->setTextureAttributeAndModes(0, picture.texture);
    }
    SetNodeVisible(*node(), true);
}

} // namespace Terrolan
