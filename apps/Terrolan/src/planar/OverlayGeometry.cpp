#include "planar/OverlayGeometry.h"

#include "view/SceneState.h"
#include "view/ShaderProgram.h"

#include <osg/LineWidth>
#include <osg/Point>

#include <algorithm>
#include <numbers>

namespace Terrolan {

namespace {

constexpr const char* OverlayVertexShader = R"(#version 330
in vec4 osg_Vertex;
in vec4 osg_Color;
uniform mat4 osg_ModelViewProjectionMatrix;
uniform float uPointSize;
out vec4 vColor;
void main() {
  gl_Position = osg_ModelViewProjectionMatrix * osg_Vertex;
  gl_PointSize = max(1.0, uPointSize);
  vColor = osg_Color;
}
)";

bool IsOnMap(const osg::Vec3d& point)
{
    return std::isfinite(point.x()) && std::isfinite(point.y());
}

} // namespace

osg::Program* OverlayPointProgram()
{
    static const auto program = MakeProgram(OverlayVertexShader, VertexColorFragmentShader);
    return program;
}

void ApplyOverlayPointState(osg::StateSet& state, float pointSize)
{
    using osg::StateAttribute;
    state.setMode(GL_LIGHTING, StateAttribute::OFF);
    state.setMode(GL_VERTEX_PROGRAM_POINT_SIZE, StateAttribute::ON);
    state.setMode(GL_DEPTH_TEST, StateAttribute::OFF | StateAttribute::OVERRIDE);
    state.setNestRenderBins(false);
    state.setRenderBinDetails(1000, "RenderBin", osg::StateSet::OVERRIDE_RENDERBIN_DETAILS);
    state.setAttributeAndModes(new osg::Point(pointSize));
    state.setAttributeAndModes(OverlayPointProgram());
    SetFloatUniform(state, "uPointSize", pointSize);
}

void ApplyOverlayLineState(osg::StateSet& state, int renderBin, float lineWidth, float pointSize)
{
    ApplyOverlayPointState(state, pointSize);
    state.setBinNumber(renderBin);
    state.setAttribute(new osg::LineWidth(lineWidth));
}

osg::ref_ptr<osg::Geometry> MakeOverlayGeometry()
{
    osg::ref_ptr geometry = new osg::Geometry;
    UseBufferObjects(*geometry);
    // Bounds are floats too, and would cull what lies just inside the view.
    geometry->setCullingActive(false);
    return geometry;
}

LocalGeometry::LocalGeometry(const char* transformName, const char* geodeName)
{
    transform->setName(transformName);
    transform->setCullingActive(false);
    transform->addChild(geode);
    geode->setName(geodeName);
    geode->addDrawable(geometry);
}

void LocalGeometry::setOrigin(const osg::Vec2d& origin) const
{
    transform->setMatrix(osg::Matrixd::translate(origin.x(), origin.y(), 0));
}

void LocalOrigin::add(const osg::Vec3d& point)
{
    if (IsOnMap(point))
        m_box.expandBy(point.x(), point.y(), 0);
}

void LocalOrigin::add(const Polyline& points)
{
    for (const osg::Vec3d& point : points)
        add(point);
}

void LocalOrigin::add(const std::vector<Polyline>& lines)
{
    for (const Polyline& line : lines)
        add(line);
}

osg::Vec2d LocalOrigin::value() const
{
    return m_box.valid() ? osg::Vec2d(m_box.center().x(), m_box.center().y()) : osg::Vec2d();
}

OverlayBuilder::OverlayBuilder(const osg::Vec2d& origin, float z, const osg::Vec2d& scale)
    : m_origin(origin), m_scale(scale), m_z(z)
{
}

osg::Vec3f OverlayBuilder::place(const osg::Vec3d& point) const
{
    return {float((point.x() - m_origin.x()) * m_scale.x()),
            float((point.y() - m_origin.y()) * m_scale.y()), m_z};
}

void OverlayBuilder::append(const osg::Vec3f& vertex, const osg::Vec4f& color)
{
    m_vertices->push_back(vertex);
    m_colors->push_back(color);
}

void OverlayBuilder::addPoint(const osg::Vec3d& point, const osg::Vec4f& color)
{
    if (IsOnMap(point))
        append(place(point), color);
}

void OverlayBuilder::addSegment(const osg::Vec3d& from, const osg::Vec3d& to,
                                const osg::Vec4f& color)
{
    if (IsOnMap(from) && IsOnMap(to)) {
        append(place(from), color);
        append(place(to), color);
    }
}

void OverlayBuilder::addLine(const Polyline& line, const osg::Vec4f& color, bool closed)
{
    for (std::size_t i = 1; i < line.size(); ++i)
        addSegment(line[i - 1], line[i], color);
    if (closed && line.size() > 1 && (line.back() - line.front()).length2() > 1e-12)
        addSegment(line.back(), line.front(), color);
}

void OverlayBuilder::addCircle(const osg::Vec3d& centre, float radius, const osg::Vec4f& color)
{
    constexpr int segments = 24;
    if (!IsOnMap(centre))
        return;
    for (int end = 0; end < 2 * segments; ++end) {
        const float angle = (end + 1) / 2 * 2 * std::numbers::pi_v<float> / segments;
        append(place(centre) + osg::Vec3f(std::cos(angle), std::sin(angle), 0) * radius, color);
    }
}

void OverlayBuilder::addEditHighlight(const Polyline& line, int vertex, int ringSize)
{
    if (!ItemAt(line, vertex))
        return;
    const bool ring = ringSize > 1;
    const osg::Vec3d* previous =
        ItemAt(line, ring ? (vertex + ringSize - 1) % ringSize : vertex - 1);
    const osg::Vec3d* next = ItemAt(line, ring ? (vertex + 1) % ringSize : vertex + 1);
    if (previous)
        addSegment(*previous, line[vertex], OverlayColor::EditHighlight);
    if (next && next != previous)
        addSegment(line[vertex], *next, OverlayColor::EditHighlight);
}

void OverlayBuilder::endRun(GLenum mode, int key)
{
    const int end = int(m_vertices->size());
    if (end > m_runStart)
        m_runs.push_back({key, mode, m_runStart, end - m_runStart});
    m_runStart = end;
}

void OverlayBuilder::applyTo(osg::Geometry& geometry)
{
    geometry.removePrimitiveSet(0, geometry.getNumPrimitiveSets());
    geometry.setVertexArray(m_vertices);
    geometry.setColorArray(m_colors, osg::Array::BIND_PER_VERTEX);
    std::ranges::stable_sort(m_runs, {}, &OverlayPrimitiveRange::key);
    osg::DrawArrays* last = nullptr;
    for (const OverlayPrimitiveRange& run : m_runs) {
        if (last && last->getMode() == run.mode && last->getFirst() + last->getCount() == run.first)
            last->setCount(last->getCount() + run.count);
        else
            geometry.addPrimitiveSet(last = new osg::DrawArrays(run.mode, run.first, run.count));
    }
    geometry.dirtyBound();
}

} // namespace Terrolan
