#include "projected/ProjectedConstraintLines.h"

#include "projected/ProjectedPrograms.h"
#include "projected/ViewRay.h"
#include "view/LabelFont.h"
#include "view/MapBounds.h"
#include "view/SceneState.h"

#include <osg/LineWidth>

#include <algorithm>
#include <cmath>

namespace Terrolan {

namespace {

const osg::Vec4f SelectedLineColor(1, 0.88f, 0.08f, 1);
const osg::Vec4f SelectedVertexColor(0, 0.85f, 1, 1);
const osg::Vec4f EditColor(1, 0, 0, 1);
const osg::Vec3d LineLift(0, 0, 0.05);
const osg::Vec3d LabelLift(0, 0, 0.1);
constexpr double OriginReach = 1000;
constexpr double CursorHalfPixels = 15;

/// Collects coloured segments, then points, and puts them into a geometry.
class Strokes {
public:
    explicit Strokes(const osg::Vec3d& origin) : m_origin(origin) {}

    void addPath(const Polyline& path, const osg::Vec4f& color)
    {
        for (std::size_t i = 1; i < path.size(); ++i) {
            addPoint(path[i - 1], color);
            addPoint(path[i], color);
        }
        m_segmentEnds = int(m_vertices->size());
    }

    void addPoint(const osg::Vec3d& position, const osg::Vec4f& color)
    {
        m_vertices->push_back(position - m_origin + LineLift);
        m_colors->push_back(color);
    }

    void fill(osg::Geometry& geometry) const
    {
        geometry.setVertexArray(m_vertices);
        geometry.setColorArray(m_colors, osg::Array::BIND_PER_VERTEX);
        geometry.removePrimitiveSet(0, geometry.getNumPrimitiveSets());
        if (m_segmentEnds > 0)
            geometry.addPrimitiveSet(new osg::DrawArrays(GL_LINES, 0, m_segmentEnds));
        if (const int points = int(m_vertices->size()) - m_segmentEnds)
            geometry.addPrimitiveSet(new osg::DrawArrays(GL_POINTS, m_segmentEnds, points));
    }

private:
    osg::Vec3d m_origin;
    osg::ref_ptr<osg::Vec3Array> m_vertices = new osg::Vec3Array;
    osg::ref_ptr<osg::Vec4Array> m_colors = new osg::Vec4Array;
    int m_segmentEnds = 0;
};

void DrawOnTop(osg::StateSet& state, int bin)
{
    state.setMode(GL_DEPTH_TEST, osg::StateAttribute::OFF | osg::StateAttribute::OVERRIDE);
    state.setRenderBinDetails(bin, "RenderBin", osg::StateSet::OVERRIDE_RENDERBIN_DETAILS);
}

} // namespace

ProjectedConstraintLines::ProjectedConstraintLines()
{
    const osg::ref_ptr geode = new osg::Geode;
    geode->setName("ProjectedConstraintLines");
    osg::StateSet& state = *geode->getOrCreateStateSet();
    ApplyPointState(state, 8);
    state.setAttribute(new osg::LineWidth(2));
    DrawOnTop(state, 10000);
    for (const auto& geometry : {m_lines, m_overlay}) {
        UseBufferObjects(*geometry);
        geode->addDrawable(geometry);
    }
    SetPointSizeUniform(*m_overlay->getOrCreateStateSet(), 11);
    DrawOnTop(*m_labels->getOrCreateStateSet(), 10001);
    DrawLabelsWithRoom(*m_labels);

    m_transform->setName("ProjectedConstraintLineTransform");
    WidenBoundForMapCoordinates(*m_transform);
    m_transform->addChild(geode);
    m_transform->addChild(m_labels);
    setConstraintLinesVisible(true);
}

void ProjectedConstraintLines::setConstraintLines(std::vector<Polyline> polylines,
                                                  std::vector<osg::Vec3d> points,
                                                  std::vector<ConstraintLabel> labels,
                                                  Polyline drawingPath, int selectedLine,
                                                  int selectedVertex)
{
    m_data.polylines = std::move(polylines);
    m_data.points = std::move(points);
    const bool sameLabels = m_data.labels == labels;
    const osg::Vec3d formerOrigin = m_origin;
    m_data.labels = std::move(labels);
    m_data.drawingPath = std::move(drawingPath);
    m_data.selectedLine = selectedLine;
    m_data.selectedVertex = selectedVertex;

    const auto line = std::ranges::find_if_not(m_data.polylines, &Polyline::empty);
    if (line != m_data.polylines.end())
        updateConstraintOrigin(line->front());
    else if (!m_data.points.empty())
        updateConstraintOrigin(m_data.points.front());
    else if (!m_data.drawingPath.empty())
        updateConstraintOrigin(m_data.drawingPath.front());
    rebuildLines();
    if (!sameLabels || m_origin != formerOrigin)
        rebuildLabels();
    rebuildOverlay();
}

void ProjectedConstraintLines::setConstraintLineColor(const osg::Vec4f& color)
{
    if (std::exchange(m_data.color, color) == color)
        return;
    rebuildLines();
    rebuildOverlay();
}

void ProjectedConstraintLines::setConstraintCursor(const osg::Vec3d& position, bool shown)
{
    m_data.cursor = {position, shown};
    if (shown && updateConstraintOrigin(position)) {
        rebuildLines();
        rebuildLabels();
    }
    rebuildOverlay();
}

void ProjectedConstraintLines::setUnitsPerPixel(double unitsPerPixel)
{
    if (std::exchange(m_unitsPerPixel, unitsPerPixel) != unitsPerPixel && m_data.cursor.shown)
        rebuildOverlay();
}

void ProjectedConstraintLines::setConstraintLinesVisible(bool visible)
{
    m_transform->setNodeMask(visible ? ShownButNotGround : 0);
}

bool ProjectedConstraintLines::updateConstraintOrigin(const osg::Vec3d& position)
{
    const osg::Vec3d offset = position - m_origin;
    if (!std::isfinite(offset.x()) || !std::isfinite(offset.y()) ||
        std::max(std::abs(offset.x()), std::abs(offset.y())) < OriginReach)
        return false;
    m_origin.set(position.x(), position.y(), 0);
    m_transform->setMatrix(osg::Matrixd::translate(m_origin));
    return true;
}

const Polyline* ProjectedConstraintLines::selectedLine() const
{
    return ItemAt(m_data.polylines, m_data.selectedLine);
}

void ProjectedConstraintLines::rebuildLines()
{
    Strokes strokes(m_origin);
    const Polyline* selected = selectedLine();
    for (const Polyline& line : m_data.polylines)
        strokes.addPath(line, &line == selected ? SelectedLineColor : m_data.color);
    for (const osg::Vec3d& point : m_data.points)
        strokes.addPoint(point, m_data.color);
    for (int i = 0; selected && i < std::ssize(*selected); ++i)
        strokes.addPoint((*selected)[i],
                         i == m_data.selectedVertex ? SelectedVertexColor : SelectedLineColor);
    strokes.fill(*m_lines);
}

void ProjectedConstraintLines::rebuildOverlay()
{
    Strokes strokes(m_origin);
    strokes.addPath(m_data.drawingPath, m_data.color);
    if (m_data.cursor.shown) {
        const osg::Vec3d& at = m_data.cursor.position;
        const double half = CursorHalfPixels * m_unitsPerPixel;
        for (const osg::Vec3d& arm : {osg::Vec3d(half, 0, 0), osg::Vec3d(0, half, 0)})
            strokes.addPath({at - arm, at + arm}, EditColor);
    }
    if (const Polyline* line = selectedLine())
        if (const osg::Vec3d* vertex = ItemAt(*line, m_data.selectedVertex))
            strokes.addPoint(*vertex, SelectedVertexColor);
    strokes.fill(*m_overlay);
}

void ProjectedConstraintLines::rebuildLabels()
{
    m_labels->removeDrawables(0, m_labels->getNumDrawables());
    for (const ConstraintLabel& label : m_data.labels) {
        if (label.text.empty())
            continue;
        const osg::ref_ptr text = MakeLabel(label.text);
        text->setPosition(label.position - m_origin + LabelLift);
        m_labels->addDrawable(text);
    }
}

} // namespace Terrolan
