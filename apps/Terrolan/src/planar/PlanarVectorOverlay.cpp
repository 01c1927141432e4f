#include "planar/PlanarVectorOverlay.h"

#include "view/LabelFont.h"
#include "view/SceneState.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace Terrolan {

namespace {

constexpr int HighlightKey = 20000;
constexpr int BuildingBin = 9990;
constexpr int LineBin = 10000;
constexpr int LabelBin = 10001;
/// Up to this many metres from its origin a float keeps the millimetre.
constexpr float FloatReach = 10000;

const osg::Vec4f FootprintColor(0, 0.95f, 1, 1);
const osg::Vec4f WallColor(1, 0.58f, 0.05f, 1);
const osg::Vec4f SelectionColor(1, 0.86f, 0.05f, 1);

} // namespace

PlanarVectorOverlay::PlanarVectorOverlay(osg::Group& parent)
{
    ApplyOverlayLineState(*m_buildings.geode->getOrCreateStateSet(), BuildingBin, 2.5f, 1);
    ApplyOverlayLineState(*m_constraints.geode->getOrCreateStateSet(), LineBin, 2.5f, 8);

    osg::StateSet* labelState = m_labels->getOrCreateStateSet();
    for (const GLenum mode : {GL_LIGHTING, GL_DEPTH_TEST})
        labelState->setMode(mode, osg::StateAttribute::OFF | osg::StateAttribute::OVERRIDE);
    labelState->setRenderBinDetails(LabelBin, "RenderBin",
                                    osg::StateSet::OVERRIDE_RENDERBIN_DETAILS);
    DrawLabelsWithRoom(*m_labels);
    m_constraints.transform->addChild(m_labels);

    ApplyOverlayLineState(*m_screenGeometry->getOrCreateStateSet(), LineBin, 2.5f, 8);
    ApplyOverlayLineState(*m_screenMarkers->getOrCreateStateSet(), LineBin, 3, 16);
    osg::ref_ptr screenGeode = new osg::Geode;
    screenGeode->setName("PlanarConstraintScreenLines");
    screenGeode->addDrawable(m_screenGeometry);
    screenGeode->addDrawable(m_screenMarkers);
    m_screenCamera->setName("PlanarConstraintLineScreenOverlay");
    m_screenCamera->setReferenceFrame(osg::Transform::ABSOLUTE_RF);
    m_screenCamera->setRenderOrder(osg::Camera::POST_RENDER);
    m_screenCamera->setClearMask(0);
    m_screenCamera->setAllowEventFocus(false);
    m_screenCamera->addChild(screenGeode);

    parent.addChild(m_buildings.transform);
    parent.addChild(m_constraints.transform);
    parent.addChild(m_screenCamera);
}

void PlanarVectorOverlay::setConstraintOverlay(ConstraintOverlayData data)
{
    m_data = std::move(data);
    rebuildConstraintOverlay();
    setConstraintLinesVisible(m_data.visible);
}

void PlanarVectorOverlay::setConstraintLines(std::vector<Polyline> polylines,
                                             std::vector<osg::Vec3d> points,
                                             std::vector<ConstraintLabel> labels,
                                             Polyline drawingPath, int selectedLine,
                                             int selectedVertex)
{
    m_data.polylines = std::move(polylines);
    m_data.points = std::move(points);
    m_data.labels = std::move(labels);
    m_data.drawingPath = std::move(drawingPath);
    m_data.selectedLine = selectedLine;
    m_data.selectedVertex = selectedVertex;
    rebuildConstraintOverlay();
}

void PlanarVectorOverlay::setConstraintLineColor(const osg::Vec4f& color)
{
    if (std::exchange(m_data.color, color) != color)
        rebuildConstraintOverlay();
}

void PlanarVectorOverlay::setConstraintLinesVisible(bool visible)
{
    m_data.visible = visible;
    SetNodeVisible(*m_constraints.transform, visible);
    updateScreenOverlayVisibility();
}

void PlanarVectorOverlay::setConstraintEditSegment(const osg::Vec3d& start, const osg::Vec3d& end,
                                                   bool active)
{
    m_screenStale |= active != m_data.editSegment.active;
    m_data.editSegment = {start, end, active};
}

void PlanarVectorOverlay::setConstraintCursor(const osg::Vec3d& position, bool shown)
{
    // The selected vertex changes its colour too, but its marker covers it.
    m_data.cursor = {position, shown};
    m_markersStale = true;
}

void PlanarVectorOverlay::setBuildingExtractionResult(std::vector<Polyline> footprints,
                                                      std::vector<Polyline> walls)
{
    m_footprints = std::move(footprints);
    m_walls = std::move(walls);
    setBuildingExtractionResultVisible(true);
}

void PlanarVectorOverlay::setBuildingExtractionResultVisible(bool visible)
{
    m_buildingResultVisible = visible;
    rebuildBuildingOverlay();
}

void PlanarVectorOverlay::setBuildingSelectionPolygon(Polyline polygon, Polyline preview,
                                                      bool closed)
{
    m_selectionPolygon = std::move(polygon);
    m_selectionPreview = std::move(preview);
    m_selectionClosed = closed;
    rebuildBuildingOverlay();
}

void PlanarVectorOverlay::clearBuildingSelectionPolygon()
{
    setBuildingSelectionPolygon({}, {}, false);
}

void PlanarVectorOverlay::addPolylines(OverlayBuilder& builder) const
{
    for (std::size_t i = 0; i < m_data.polylines.size(); ++i) {
        builder.addLine(m_data.polylines[i],
                        int(i) == m_data.selectedLine ? OverlayColor::Selected : m_data.color);
        builder.endRun(GL_LINES, VectorOverlayOrder::keyAt(m_data.order.lineOrder, i));
    }
}

void PlanarVectorOverlay::addPoints(OverlayBuilder& builder) const
{
    for (std::size_t i = 0; i < m_data.points.size(); ++i) {
        builder.addPoint(m_data.points[i], m_data.color);
        builder.endRun(GL_POINTS, VectorOverlayOrder::keyAt(m_data.order.pointOrder, i));
    }
}

void PlanarVectorOverlay::addEditHighlight(OverlayBuilder& builder) const
{
    const Polyline* line = selectedLine();
    if (!line || !m_data.editSegment.active)
        return;
    const bool ring = line->size() >= 3 && (line->front() - line->back()).length2() <= 1e-9;
    builder.addEditHighlight(*line, m_data.selectedVertex, ring ? int(line->size()) - 1 : 0);
}

void PlanarVectorOverlay::addSelectedVertices(OverlayBuilder& builder) const
{
    const Polyline* line = selectedLine();
    for (int i = 0; line && i < std::ssize(*line); ++i)
        builder.addPoint((*line)[i], i == m_data.selectedVertex
                                         ? OverlayColor::SelectedVertex(m_data.cursor)
                                         : OverlayColor::Selected);
}

void PlanarVectorOverlay::addBuildings(OverlayBuilder& builder) const
{
    if (!m_buildingResultVisible)
        return;
    for (const Polyline& footprint : m_footprints)
        builder.addLine(footprint, FootprintColor, true);
    for (const Polyline& wall : m_walls)
        builder.addLine(wall, WallColor);
}

void PlanarVectorOverlay::addSelection(OverlayBuilder& builder) const
{
    builder.addLine(m_selectionPolygon, SelectionColor, m_selectionClosed);
    builder.addLine(m_selectionPreview, SelectionColor);
}

void PlanarVectorOverlay::rebuildConstraintOverlay()
{
    LocalOrigin origin;
    origin.add(m_data.polylines);
    origin.add(m_data.points);
    origin.add(m_data.drawingPath);
    for (const ConstraintLabel& label : m_data.labels)
        origin.add(label.position);
    m_constraints.setOrigin(origin.value());
    rebuildConstraintLabels(origin.value());

    OverlayBuilder builder(origin.value(), 5);
    addPolylines(builder);
    builder.addLine(m_data.drawingPath, m_data.color);
    addEditHighlight(builder);
    builder.endRun(GL_LINES, HighlightKey);
    addPoints(builder);
    addSelectedVertices(builder);
    builder.endRun(GL_POINTS, HighlightKey);
    builder.applyTo(*m_constraints.geometry);
    // Layers with and without a zone number would be rounded to ghosts beside the exact lines of
    // the window-pixel overlay.
    SetNodeVisible(*m_constraints.geode, m_constraints.geometry->getBound().radius() < FloatReach);
    m_screenStale = true;
}

void PlanarVectorOverlay::rebuildConstraintLabels(const osg::Vec2d& origin)
{
    std::vector<std::size_t> order(m_data.labels.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [this](std::size_t index) {
        return VectorOverlayOrder::keyAt(m_data.order.labelOrder, index);
    });
    std::vector<ConstraintLabel> labels;
    for (const std::size_t index : order)
        if (!m_data.labels[index].text.empty())
            labels.push_back(m_data.labels[index]);

    // Laying out thousands of texts is too slow for every step of a drag.
    if (labels != m_shownLabels) {
        m_shownLabels = std::move(labels);
        m_labels->removeDrawables(0, m_labels->getNumDrawables());
        for (const ConstraintLabel& label : m_shownLabels)
            m_labels->addDrawable(MakeLabel(label.text));
    }
    for (unsigned i = 0; i < m_labels->getNumDrawables(); ++i) {
        const osg::Vec3d& at = m_shownLabels[i].position;
        static_cast<osgText::Text*>(m_labels->getDrawable(i))
            ->setPosition(at - osg::Vec3d(origin, at.z() - 6));
    }
}

void PlanarVectorOverlay::rebuildBuildingOverlay()
{
    LocalOrigin origin;
    if (m_buildingResultVisible) {
        origin.add(m_footprints);
        origin.add(m_walls);
    }
    origin.add(m_selectionPolygon);
    origin.add(m_selectionPreview);
    m_buildings.setOrigin(origin.value());

    OverlayBuilder builder(origin.value(), 6);
    addBuildings(builder);
    addSelection(builder);
    builder.endRun(GL_LINES);
    builder.applyTo(*m_buildings.geometry);
    updateScreenOverlayVisibility();
}

void PlanarVectorOverlay::updateScreenOverlayVisibility()
{
    const bool buildings = m_buildingResultVisible && !(m_footprints.empty() && m_walls.empty());
    SetNodeVisible(*m_screenCamera, m_data.visible || buildings || !m_selectionPolygon.empty() ||
                                        !m_selectionPreview.empty());
    m_screenStale = true;
}

void PlanarVectorOverlay::updateScreenOverlay(const MapViewport& viewport)
{
    if (!viewport.isValid())
        return;
    if (std::exchange(m_viewport, viewport) != viewport) {
        m_screenCamera->setViewport(0, 0, viewport.width, viewport.height);
        m_screenCamera->setProjectionMatrixAsOrtho2D(0, viewport.width, 0, viewport.height);
        m_screenStale = true;
    }
    if (m_screenStale)
        rebuildScreenOverlay();
    if (m_screenStale || m_markersStale)
        rebuildScreenMarkers();
    m_screenStale = m_markersStale = false;
}

OverlayBuilder PlanarVectorOverlay::screenBuilder() const
{
    return {{m_viewport.extent.minX, m_viewport.extent.minY},
            0,
            {1 / m_viewport.resolutionX(), 1 / m_viewport.resolutionY()}};
}

void PlanarVectorOverlay::rebuildScreenOverlay()
{
    OverlayBuilder builder = screenBuilder();
    if (m_data.visible)
        addPolylines(builder);
    builder.addLine(m_data.drawingPath, m_data.color);
    builder.endRun(GL_LINES, HighlightKey);
    addBuildings(builder);
    builder.endRun(GL_LINES, m_data.order.buildingOrder);
    addSelection(builder);
    addEditHighlight(builder);
    builder.endRun(GL_LINES, HighlightKey);
    if (m_data.visible)
        addPoints(builder);
    addSelectedVertices(builder);
    for (const osg::Vec3d& corner : m_selectionPolygon)
        builder.addPoint(corner, SelectionColor);
    builder.endRun(GL_POINTS, HighlightKey);
    builder.applyTo(*m_screenGeometry);
}

void PlanarVectorOverlay::rebuildScreenMarkers()
{
    OverlayBuilder builder = screenBuilder();
    if (m_data.cursor.shown)
        builder.addCircle(m_data.cursor.position, 8, OverlayColor::Cursor);
    builder.endRun(GL_LINES);
    if (const Polyline* line = selectedLine())
        if (const osg::Vec3d* vertex = ItemAt(*line, m_data.selectedVertex))
            builder.addPoint(*vertex, OverlayColor::SelectedVertex(m_data.cursor));
    builder.endRun(GL_POINTS);
    builder.applyTo(*m_screenMarkers);
}

} // namespace Terrolan
