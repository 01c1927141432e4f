#include "merge/MergeBoundaryEditor.h"

#include "lineedit/PickQuery.h"
#include "planar/OsgPlanarWidget.h"
#include "shell/WorkbenchContext.h"

namespace Terrolan {
namespace {

using JqDomain::CoordinatePoint;

osg::Vec3d Flat(const CoordinatePoint& point)
{
    return {point.x, point.y, 0};
}

template <class Record>
PlanarMergeOverlay::NamedLines NamedLines(const std::vector<Record>& records,
                                          std::vector<CoordinatePoint> Record::*points)
{
    PlanarMergeOverlay::NamedLines named;
    for (const Record& record : records) {
        std::ranges::transform(record.*points, std::back_inserter(named.lines.emplace_back()),
                               Flat);
        named.names.push_back(record.sourceId);
    }
    return named;
}

} // namespace

MergeBoundaryEditor::MergeBoundaryEditor(WorkbenchContext& context)
    : m_context(context), m_view(context.views.view<OsgPlanarWidget>())
{
    context.input.addTool(ToolRule::MergeBoundary,
                          {
                              .handle = [this](const ViewEvent& event) { return handle(event); },
                              .blocksPicking = [this] { return isEditing(); },
                          });
}

void MergeBoundaryEditor::setModel(const JqDomain::PointCloudMergeBoundaryModel& model)
{
    m_polygons = model.boundaryPolygons;
    m_selected = {};
    m_dragging = m_snapped = false;
    m_view.scene().merge().setMergeTrajectories(NamedLines(
        model.trajectoryPolylines, &JqDomain::PointCloudMergeTrajectoryPolyline::points));
    updateMergeBoundaryOverlay();
}

bool MergeBoundaryEditor::isEditing() const
{
    return !m_polygons.empty() && !m_context.views.isDualView() && !m_context.views.isProfileMode();
}

bool MergeBoundaryEditor::handle(const ViewEvent& event)
{
    if (!isEditing() || event.view != ViewKind::Planar)
        return false;
    if (event.type == ViewEvent::Release)
        return m_dragging && event.button == Qt::LeftButton && endDrag();
    const auto pick = BuildPlanarPickQuery(m_context.views, event.position);
    if (pick && event.type == ViewEvent::Press)
        return press(event, *pick);
    return pick && event.type == ViewEvent::Move && m_dragging && dragTo(*pick);
}

bool MergeBoundaryEditor::press(const ViewEvent& event, const PickQuery& pick)
{
    if (m_dragging)
        return true;
    if (event.button == Qt::RightButton)
        return buildMergeSession().handleContextMenuAction(mergeBoundaryPolylines(), pick.point,
                                                           pick.tolerance, event.globalPosition);
    if (event.button != Qt::LeftButton)
        return false;
    const bool hit =
        buildMergeSession().handlePress(mergeBoundaryPolylines(), pick.point, pick.tolerance);
    updateMergeBoundaryOverlay();
    return hit;
}

bool MergeBoundaryEditor::dragTo(const PickQuery& pick)
{
    const auto snapped =
        SnapToLineVertex(mergeBoundaryPolylines(), pick.point, pick.tolerance, m_selected);
    m_snapped = snapped.has_value();
    selectedRing()[m_selected.vertex] = snapped.value_or(pick.point);
    updateMergeBoundaryOverlay();
    return true;
}

bool MergeBoundaryEditor::endDrag()
{
    m_dragging = m_snapped = false;
    updateMergeBoundaryOverlay();
    return true;
}

LineSet MergeBoundaryEditor::mergeBoundaryPolylines() const
{
    LineSet rings;
    std::ranges::transform(m_polygons, std::back_inserter(rings), &Polygons::value_type::ring);
    return rings;
}

LineEditSession MergeBoundaryEditor::buildMergeSession()
{
    return {
        .interaction = {
            .isLineSelected = [this](int line) { return line == m_selected.line; },
            .beginVertexDrag =
                [this](int line, int vertex) {
                    m_selected = {line, vertex};
                    m_dragging = true;
                },
            .selectLine =
                [this](int line) {
                    m_selected = {line, -1};
                },
            .clearSelection = [this] { m_selected = {}; },
        },
        .vertices = {
            .vertexCount = m_selected.line < 0 ? 0 : int(selectedRing().size()),
            .minimumVertexCount = 3,
            .selectedVertex = &m_selected.vertex,
            .deleteVertex =
                [this](int vertex) { selectedRing().erase(selectedRing().begin() + vertex); },
            .refresh = [this] { updateMergeBoundaryOverlay(); },
        },
        .contextMenu = {
            .line = m_selected.line,
            .insertVertex =
                [this](int segment, const CoordinatePoint& foot) {
                    buildMergeSession().applyVertexInsertion(segment, [&](int vertex) {
                        selectedRing().insert(selectedRing().begin() + vertex, foot);
                    });
                },
            .deleteVertex = [this](int vertex) { buildMergeSession().applyVertexDeletion(vertex); },
        },
    };
}

void MergeBoundaryEditor::updateMergeBoundaryOverlay()
{
    PlanarMergeOverlay& overlay = m_view.scene().merge();
    overlay.setMergeEditSegment({}, {}, m_dragging);
    overlay.setMergeCursor(m_snapped ? Flat(selectedRing()[m_selected.vertex]) : osg::Vec3d(),
                           m_snapped);
    overlay.setMergeBoundaries(NamedLines(m_polygons, &Polygons::value_type::ring), m_selected.line,
                               m_selected.vertex);
    m_view.update();
}

} // namespace Terrolan
