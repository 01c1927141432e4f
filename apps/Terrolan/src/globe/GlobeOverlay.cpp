#include "globe/GlobeOverlay.h"

#include "geo/Geodesy.h"
#include "tiles/TileMesh.h"
#include "view/LabelFont.h"
#include "view/SceneState.h"
#include "view/ShaderProgram.h"

#include <osg/LineWidth>
#include <osg/Point>
#include <osgUtil/CullVisitor>

#include <span>

namespace Terrolan {

namespace {

constexpr double Lift = 2;
constexpr float LineWidth = 3;
constexpr int RebuildPauseMs = 500;
// Lines are cut into about so many pieces, each within these lengths. One of 5 km sags by 0.5 m.
constexpr double PieceCount = 20000;
constexpr double ShortestPiece = 5;
constexpr double LongestPiece = 5000;

const osg::Vec4f PolylineColor(1, 0, 0, 1);
const osg::Vec4f RingColor(0.25, 0.85, 0.55, 1);
const osg::Vec4f DrawingPathColor(1, 0.88, 0.08, 1);
const osg::Vec4f PointColor(0, 0.85, 1, 1);
const osg::Vec4f CursorColor(1, 0.55, 0, 1);

/// From afar, 2 m are too little for the depth buffer and for a marker on a slope. So each vertex
/// moves 1 % of the way to the eye, which leaves it where it is in the picture.
constexpr const char* OverlayVertexShader = R"(#version 330
in vec4 osg_Vertex;
in vec4 osg_Color;
uniform mat4 osg_ModelViewMatrix;
uniform mat4 osg_ProjectionMatrix;
out vec4 vColor;
void main() {
  gl_Position = osg_ProjectionMatrix * vec4(0.99 * (osg_ModelViewMatrix * osg_Vertex).xyz, 1.0);
  vColor = osg_Color;
}
)";

osg::Program* OverlayColorProgram()
{
    static const auto program = MakeProgram(OverlayVertexShader, VertexColorFragmentShader);
    return program;
}

bool IsOnEarth(const osg::Vec3d& place)
{
    return Globe::GeoPoint{place.x(), place.y(), place.z()}.isValid();
}

osg::Vec3d UpAt(const osg::Vec3d& place)
{
    return Globe::UpAt(place.x(), place.y());
}

double AngleBetween(const osg::Vec3d& a, const osg::Vec3d& b)
{
    return std::atan2((a ^ b).length(), a * b);
}

osg::Vec3d Draped(const GlobeGround& ground, const osg::Vec3d& up, double height,
                  bool isAboveGround)
{
    const auto below = ground.heightAt(up);
    if (isAboveGround)
        height += below.value_or(0);
    else if (height == 0 || !below) // it has none of its own, or none that counts
        height = below.value_or(0);
    else
        height = std::max(height, *below);
    return Globe::AlongNormal(up, height + Lift);
}

osg::Vec3d CentreOf(std::span<const osg::Vec3d> positions)
{
    osg::BoundingBoxd box;
    for (const osg::Vec3d& position : positions)
        box.expandBy(position);
    return box.valid() ? box.center() : osg::Vec3d();
}

/// Collects lines and markers, and makes one geometry of them.
class OverlayShapes {
public:
    void add(const GlobeFeatures& features, bool areAboveGround)
    {
        m_areAboveGround = areAboveGround;
        for (const Polyline& line : features.polylines)
            addLine(line, PolylineColor);
        for (const Polyline& ring : features.rings)
            addLine(ring, RingColor, true);
        for (const osg::Vec3d& point : features.points)
            addMarker(point, PointColor);
    }

    void addLine(Polyline line, const osg::Vec4f& color, bool closed = false)
    {
        std::erase_if(line, std::not_fn(IsOnEarth));
        if (closed && line.size() > 2 && line.front() != line.back())
            line.push_back(line.front());
        for (std::size_t i = 1; i < line.size(); ++i) {
            Segment segment{UpAt(line[i - 1]), UpAt(line[i]), line[i - 1].z(),
                            line[i].z(),       color,         m_areAboveGround};
            segment.angleRad = AngleBetween(segment.from, segment.to);
            m_length += segment.angleRad * Globe::EquatorRadius;
            m_segments.push_back(segment);
        }
    }

    void addMarker(const osg::Vec3d& place, const osg::Vec4f& color)
    {
        if (IsOnEarth(place))
            m_markers.push_back({place, color, m_areAboveGround});
    }

    void buildInto(osg::MatrixTransform& root, const GlobeGround& ground) const
    {
        std::vector<osg::Vec3d> world;
        osg::ref_ptr colors = new osg::Vec4Array;
        for (const Segment& segment : m_segments) {
            cut(segment, ground, world);
            colors->resize(world.size(), segment.color);
        }
        const std::size_t lineVertices = world.size();
        for (const auto& [place, color, isAboveGround] : m_markers) {
            world.push_back(Draped(ground, UpAt(place), place.z(), isAboveGround));
            colors->push_back(color);
        }

        const osg::Vec3d centre = CentreOf(world);
        root.setMatrix(osg::Matrixd::translate(centre));
        root.removeChildren(0, root.getNumChildren());
        if (world.empty())
            return;
        osg::ref_ptr vertices = new osg::Vec3Array;
        for (const osg::Vec3d& position : world)
            vertices->push_back(position - centre);
        osg::ref_ptr geometry = new osg::Geometry;
        UseBufferObjects(*geometry);
        geometry->setVertexArray(vertices);
        geometry->setColorArray(colors, osg::Array::BIND_PER_VERTEX);
        if (lineVertices > 0)
            geometry->addPrimitiveSet(new osg::DrawArrays(GL_LINES, 0, lineVertices));
        if (!m_markers.empty())
            geometry->addPrimitiveSet(
                new osg::DrawArrays(GL_POINTS, lineVertices, m_markers.size()));
        root.addChild(geometry);

        // Software renderers drop pieces that are shorter than a pixel. A dot at each joint keeps
        // the line whole from afar, and fills its corners.
        osg::ref_ptr joints = new osg::Geometry(*geometry);
        joints->setPrimitiveSetList({new osg::DrawArrays(GL_POINTS, 0, lineVertices)});
        joints->getOrCreateStateSet()->setAttribute(new osg::Point(LineWidth));
        root.addChild(joints);
    }

private:
    struct Segment {
        osg::Vec3d from; // normals of the ellipsoid
        osg::Vec3d to;
        double fromHeight;
        double toHeight;
        osg::Vec4f color;
        bool isAboveGround;
        double angleRad = 0;
    };
    struct Marker {
        osg::Vec3d place;
        osg::Vec4f color;
        bool isAboveGround;
    };

    /// Appends pairs of vertices along the great circle.
    void cut(const Segment& segment, const GlobeGround& ground,
             std::vector<osg::Vec3d>& world) const
    {
        const double piece = std::clamp(m_length / PieceCount, ShortestPiece, LongestPiece);
        const int pieces = int(segment.angleRad * Globe::EquatorRadius / piece) + 1;
        osg::Vec3d onwards = (segment.from ^ segment.to) ^ segment.from;
        onwards.normalize();
        const auto draped = [&](const osg::Vec3d& up, double height) {
            return Draped(ground, up, height, segment.isAboveGround);
        };
        osg::Vec3d last = draped(segment.from, segment.fromHeight);
        for (int i = 1; i <= pieces; ++i) {
            const double share = double(i) / pieces;
            const osg::Vec3d up = segment.from * std::cos(share * segment.angleRad) +
                                  onwards * std::sin(share * segment.angleRad);
            world.push_back(last);
            last = draped(up, std::lerp(segment.fromHeight, segment.toHeight, share));
            world.push_back(last);
        }
    }

    std::vector<Segment> m_segments;
    std::vector<Marker> m_markers;
    double m_length = 0;
    bool m_areAboveGround = false;
};

} // namespace

GlobeOverlay::GlobeOverlay()
{
    setNodeMask(Globe::UnpickableMask);
    // Its bound is wrong until it has followed the terrain, which it does when it is traversed.
    setCullingActive(false);

    osg::ref_ptr lineState = new osg::StateSet;
    lineState->setAttributeAndModes(OverlayColorProgram());
    lineState->setAttribute(new osg::LineWidth(LineWidth));
    lineState->setAttribute(new osg::Point(14));
    lineState->setMode(GL_DEPTH_TEST, osg::StateAttribute::ON);
    for (const auto& root : {m_featureRoot, m_pathRoot, m_cursorRoot}) {
        root->setStateSet(lineState);
        addChild(root);
    }
    osg::StateSet* labelState = m_labelRoot->getOrCreateStateSet();
    labelState->setMode(GL_DEPTH_TEST, osg::StateAttribute::OFF);
    labelState->setRenderBinDetails(10001, "RenderBin", osg::StateSet::OVERRIDE_RENDERBIN_DETAILS);
    DrawLabelsWithRoom(*m_labelRoot);
    addChild(m_labelRoot);
}

void GlobeOverlay::setTerrain(const Globe::Terrain* terrain)
{
    m_ground.terrain = terrain;
    m_terrainChange.reset();
}

void GlobeOverlay::setModels(osg::Group* models)
{
    m_ground.models = models;
    m_terrainChange.reset();
}

void GlobeOverlay::setData(GlobeOverlayData data)
{
    m_isDrawn = false;
    const GlobeOverlayData before = std::exchange(m_data, std::move(data));
    if (before.features != m_data.features || before.aboveGround != m_data.aboveGround) {
        buildFeatures();
        buildLabels();
    }
    if (before.drawingPath != m_data.drawingPath)
        buildDrawingPath();
}

void GlobeOverlay::setCursor(const OverlayCursor& cursor)
{
    m_isDrawn = false;
    m_cursor = cursor;
    buildCursor();
}

void GlobeOverlay::buildFeatures()
{
    OverlayShapes shapes;
    shapes.add(m_data.features, false);
    shapes.add(m_data.aboveGround, true);
    shapes.buildInto(*m_featureRoot, m_ground);
}

void GlobeOverlay::buildDrawingPath()
{
    OverlayShapes shapes;
    shapes.addLine(m_data.drawingPath, DrawingPathColor);
    shapes.buildInto(*m_pathRoot, m_ground);
}

void GlobeOverlay::buildCursor()
{
    OverlayShapes shapes;
    if (m_cursor.shown)
        shapes.addMarker(m_cursor.position, CursorColor);
    shapes.buildInto(*m_cursorRoot, m_ground);
}

void GlobeOverlay::buildLabels()
{
    m_labelRoot->removeChildren(0, m_labelRoot->getNumChildren());
    m_labelPlaces.clear();
    for (const bool areAboveGround : {false, true}) {
        for (const auto& [name, position] :
             (areAboveGround ? m_data.aboveGround : m_data.features).labels) {
            if (name.empty() || !IsOnEarth(position))
                continue;
            const osg::ref_ptr text = MakeLabel(name);
            text->setDataVariance(osg::Object::STATIC);
            m_labelRoot->addChild(text);
            m_labelPlaces.push_back({position, areAboveGround});
        }
    }
    placeLabels();
}

void GlobeOverlay::placeLabels()
{
    std::vector<osg::Vec3d> world;
    for (const auto& [place, isAboveGround] : m_labelPlaces)
        world.push_back(Draped(m_ground, UpAt(place), place.z(), isAboveGround));
    const osg::Vec3d centre = CentreOf(world);
    m_labelRoot->setMatrix(osg::Matrixd::translate(centre));
    for (std::size_t i = 0; i < world.size(); ++i)
        static_cast<osgText::Text*>(m_labelRoot->getChild(i))->setPosition(world[i] - centre);
}

bool GlobeOverlay::isBehindTerrain() const
{
    return m_ground.terrain.valid() && m_ground.terrain->heightChangeCount() != m_terrainChange;
}

bool GlobeOverlay::isFrameDue() const
{
    return !m_isDrawn || (isBehindTerrain() && m_nextRebuild.hasExpired());
}

void GlobeOverlay::followTerrain()
{
    if (!isBehindTerrain() || !m_nextRebuild.hasExpired())
        return;
    m_terrainChange = m_ground.terrain->heightChangeCount();
    buildFeatures();
    buildDrawingPath();
    buildCursor();
    placeLabels();
    m_nextRebuild.setRemainingTime(RebuildPauseMs);
}

/// Labels have no depth test, so those of the far side would show through the earth.
void GlobeOverlay::hideLabelsBehindHorizon(const osg::Vec3d& eye)
{
    const double sight =
        Globe::HorizonDistance(Globe::ToGeographic(eye).value_or(Globe::GeoPoint()).height);
    const osg::Vec3d centre = m_labelRoot->getMatrix().getTrans();
    for (std::size_t i = 0; i < m_labelPlaces.size(); ++i) {
        auto* text = static_cast<osgText::Text*>(m_labelRoot->getChild(i));
        const bool inSight = (centre + text->getPosition() - eye).length() <=
                             sight + Globe::HorizonDistance(m_labelPlaces[i].position.z());
        SetNodeVisible(*text, inSight);
    }
}

void GlobeOverlay::traverse(osg::NodeVisitor& visitor)
{
    if (osgUtil::CullVisitor* cull = visitor.asCullVisitor()) {
        followTerrain();
        hideLabelsBehindHorizon(osg::Matrixd::inverse(*cull->getModelViewMatrix()).getTrans());
        m_isDrawn = true;
    }
    Group::traverse(visitor);
}

} // namespace Terrolan
