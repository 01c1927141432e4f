#include "planar/PlanarMergeOverlay.h"

namespace Terrolan {

namespace {

constexpr float OverlayHeight = 5;

const osg::Vec4f TrajectoryColor(0.95f, 0.55f, 0.25f, 1);
const osg::Vec4f NamedTrajectoryColor(0, 1, 1, 1);
const osg::Vec4f PolygonColor(0.25f, 0.85f, 0.55f, 1);
const osg::Vec4f NamedPolygonColor(1, 1, 0, 1);

} // namespace

bool PlanarMergeOverlay::NamedLines::isNamed(std::size_t index, const std::string& name) const
{
    return !name.empty() && names.size() == lines.size() && names[index] == name;
}

PlanarMergeOverlay::PlanarMergeOverlay(osg::Group& parent)
{
    ApplyOverlayLineState(*m_boundaries.geometry->getOrCreateStateSet(), 10000, 2.5f, 8);
    ApplyOverlayLineState(*m_markers->getOrCreateStateSet(), 20000, 3, 16);
    m_boundaries.geode->addDrawable(m_markers);
    ApplyOverlayLineState(*m_flown.geometry->getOrCreateStateSet(), 9999, 2.5f, 8);
    parent.addChild(m_boundaries.transform);
    parent.addChild(m_flown.transform);
}

void PlanarMergeOverlay::setMergeTrajectories(NamedLines trajectories)
{
    m_trajectories = std::move(trajectories);
    rebuildTrajectories();
}

void PlanarMergeOverlay::setMergeBoundaries(NamedLines polygons, int selectedPolygon,
                                            int selectedPolygonVertex)
{
    m_polygons = std::move(polygons);
    m_selectedPolygon = selectedPolygon;
    m_selectedVertex = selectedPolygonVertex;
    rebuildMergeBoundaryOverlay();
}

void PlanarMergeOverlay::setMergeHighlightName(std::string name, bool byPolygon, bool byTrajectory)
{
    m_highlightedTrajectory = byTrajectory ? name : "";
    m_highlightedPolygon = byPolygon ? std::move(name) : "";
    rebuildTrajectories();
    rebuildMergeBoundaryOverlay();
}

void PlanarMergeOverlay::setMergeDragging(bool dragging)
{
    m_dragging = dragging;
}

void PlanarMergeOverlay::setMergeCursor(const osg::Vec3d& position, bool shown)
{
    m_cursor = {position, shown};
}

void PlanarMergeOverlay::rebuildTrajectories() const
{
    LocalOrigin origin;
    origin.add(m_trajectories.lines);
    m_flown.setOrigin(origin.value());
    OverlayBuilder builder{origin.value(), OverlayHeight};
    for (std::size_t i = 0; i < m_trajectories.lines.size(); ++i)
        builder.addLine(m_trajectories.lines[i], m_trajectories.isNamed(i, m_highlightedTrajectory)
                                                     ? NamedTrajectoryColor
                                                     : TrajectoryColor);
    builder.endRun(GL_LINES);
    builder.applyTo(*m_flown.geometry);
}

void PlanarMergeOverlay::rebuildMergeBoundaryOverlay()
{
    LocalOrigin origin;
    origin.add(m_polygons.lines);
    if (m_cursor.shown)
        origin.add(m_cursor.position);
    m_boundaries.setOrigin(origin.value());
    rebuildLines({origin.value(), OverlayHeight});
    rebuildMarkers({origin.value(), OverlayHeight});
}

void PlanarMergeOverlay::rebuildLines(OverlayBuilder builder) const
{
    const auto colorOf = [this](std::size_t polygon) {
        return m_polygons.isNamed(polygon, m_highlightedPolygon) ? NamedPolygonColor
               : int(polygon) == m_selectedPolygon               ? OverlayColor::Selected
                                                                 : PolygonColor;
    };
    // What is marked comes last, since neighbours would cover its seams.
    for (const bool marked : {false, true})
        for (std::size_t i = 0; i < m_polygons.lines.size(); ++i)
            if (const osg::Vec4f color = colorOf(i); (color != PolygonColor) == marked)
                builder.addLine(m_polygons.lines[i], color, true);
    builder.endRun(GL_LINES);

    const Polyline* selected = ItemAt(m_polygons.lines, m_selectedPolygon);
    for (int i = 0; selected && i < std::ssize(*selected); ++i)
        if (i != m_selectedVertex)
            builder.addPoint((*selected)[i], PolygonColor);
    builder.endRun(GL_POINTS);
    builder.applyTo(*m_boundaries.geometry);
}

void PlanarMergeOverlay::rebuildMarkers(OverlayBuilder builder) const
{
    const Polyline* selected = ItemAt(m_polygons.lines, m_selectedPolygon);
    if (selected && m_dragging)
        builder.addEditHighlight(*selected, m_selectedVertex, int(selected->size()));
    if (m_cursor.shown)
        builder.addCircle(m_cursor.position, 8, OverlayColor::Cursor);
    builder.endRun(GL_LINES);
    if (const osg::Vec3d* vertex = selected ? ItemAt(*selected, m_selectedVertex) : nullptr)
        builder.addPoint(*vertex, OverlayColor::SelectedVertex(m_cursor));
    builder.endRun(GL_POINTS);
    builder.applyTo(*m_markers);
}

} // namespace Terrolan
