#include "merge/MergeBoundaryEditor.h"

#include "lineedit/PickQuery.h"
#include "planar/OsgPlanarWidget.h"
#include "shell/WorkbenchContext.h"
#include "vector/PolylineGeometry.h"

#include <set>

namespace Terrolan {
namespace {

using JqDomain::CoordinatePoint;
using Ring = std::vector<CoordinatePoint>;

constexpr int FewestCorners = 3;

bool IsSamePlace(const CoordinatePoint& a, const CoordinatePoint& b)
{
    return a.x == b.x && a.y == b.y;
}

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
    m_known = m_polygons = model.boundaryPolygons;
    m_selected = {};
    m_dragged.clear();
    m_snapped = false;
    // Of segments shorter than a pixel, graphics cards draw next to nothing.
    auto tracks = model.trajectoryPolylines;
    for (auto& track : tracks)
        track.points = JqAlgorithm::SimplifyDouglasPeucker(track.points, 0.3);
    m_view.scene().merge().setMergeTrajectories(
        NamedLines(tracks, &JqDomain::PointCloudMergeTrajectoryPolyline::points));
    updateMergeBoundaryOverlay();
}

bool MergeBoundaryEditor::hasCorrections() const
{
    return !std::ranges::equal(m_polygons, m_known, {}, &Polygons::value_type::ring,
                               &Polygons::value_type::ring);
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
        return !m_dragged.empty() && event.button == Qt::LeftButton && endDrag();
    const auto pick = BuildPlanarPickQuery(m_context.views, event.position);
    if (pick && event.type == ViewEvent::Press)
        return press(event, *pick);
    return pick && event.type == ViewEvent::Move && !m_dragged.empty() && dragTo(*pick);
}

bool MergeBoundaryEditor::press(const ViewEvent& event, const PickQuery& pick)
{
    if (!m_dragged.empty())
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
        SnapToLineVertex(mergeBoundaryPolylines(), pick.point, pick.tolerance, m_dragged);
    m_snapped = snapped.has_value();
    for (const auto& [polygon, vertex] : m_dragged)
        m_polygons[polygon].ring[vertex] = snapped.value_or(pick.point);
    updateMergeBoundaryOverlay();
    return true;
}

bool MergeBoundaryEditor::endDrag()
{
    m_dragged.clear();
    m_snapped = false;
    updateMergeBoundaryOverlay();
    return true;
}

LineSet MergeBoundaryEditor::mergeBoundaryPolylines() const
{
    LineSet rings;
    std::ranges::transform(m_polygons, std::back_inserter(rings), &Polygons::value_type::ring);
    return rings;
}

std::vector<LineVertex> MergeBoundaryEditor::cornersAt(const CoordinatePoint& place) const
{
    std::vector<LineVertex> corners;
    for (int polygon = 0; polygon < std::ssize(m_polygons); ++polygon)
        for (int vertex = 0; const CoordinatePoint& corner : m_polygons[polygon].ring) {
            if (IsSamePlace(corner, place))
                corners.push_back({polygon, vertex});
            ++vertex;
        }
    return corners;
}

void MergeBoundaryEditor::insertCorner(int segment, const CoordinatePoint& place)
{
    const Ring& selected = selectedRing();
    const CoordinatePoint from = selected[segment], to = selected[(segment + 1) % selected.size()];
    for (auto& polygon : m_polygons) {
        Ring& ring = polygon.ring;
        for (std::size_t i = 0; i < ring.size(); ++i) {
            const CoordinatePoint &a = ring[i], &b = ring[(i + 1) % ring.size()];
            if ((IsSamePlace(a, from) && IsSamePlace(b, to)) ||
                (IsSamePlace(a, to) && IsSamePlace(b, from))) {
                ring.insert(ring.begin() + i + 1, place);
                break;
            }
        }
    }
}

bool MergeBoundaryEditor::mayDeleteCorner(int vertex) const
{
    const auto neighbours = [&](LineVertex corner) {
        const Ring& ring = m_polygons[corner.line].ring;
        const auto at = [&](std::size_t index) {
            const CoordinatePoint& point = ring[index % ring.size()];
            return std::pair(point.x, point.y);
        };
        return std::set{at(corner.vertex + ring.size() - 1), at(corner.vertex + 1)};
    };
    const auto expected = neighbours({m_selected.line, vertex});
    return std::ranges::all_of(cornersAt(m_polygons[m_selected.line].ring[vertex]),
                               [&](LineVertex corner) {
                                   return m_polygons[corner.line].ring.size() > FewestCorners &&
                                          neighbours(corner) == expected;
                               });
}

void MergeBoundaryEditor::deleteCorner(int vertex)
{
    const CoordinatePoint place = selectedRing()[vertex];
    for (auto& polygon : m_polygons)
        std::erase_if(polygon.ring,
                      [&](const CoordinatePoint& corner) { return IsSamePlace(corner, place); });
}

LineEditSession MergeBoundaryEditor::buildMergeSession()
{
    return {
        .interaction = {
            .isLineSelected = [this](int line) { return line == m_selected.line; },
            .beginVertexDrag =
                [this](int line, int vertex) {
                    m_selected = {line, vertex};
                    m_dragged = cornersAt(selectedRing()[vertex]);
                },
            .selectLine =
                [this](int line) {
                    m_selected = {line, -1};
                },
            .clearSelection = [this] { m_selected = {}; },
        },
        .vertices = {
            .vertexCount = m_selected.line < 0 ? 0 : int(selectedRing().size()),
            .minimumVertexCount = FewestCorners,
            .selectedVertex = &m_selected.vertex,
            .deleteVertex = [this](int vertex) { deleteCorner(vertex); },
            .refresh = [this] { updateMergeBoundaryOverlay(); },
        },
        .contextMenu = {
            .line = m_selected.line,
            .insertVertex =
                [this](int segment, const CoordinatePoint& foot) {
                    buildMergeSession().applyVertexInsertion(
                        segment, [&](int) { insertCorner(segment, foot); });
                },
            .deleteVertex = [this](int vertex) { buildMergeSession().applyVertexDeletion(vertex); },
            .mayDelete = [this](int vertex) { return mayDeleteCorner(vertex); },
        },
        .ends = LineEnds::Joined,
    };
}

void MergeBoundaryEditor::updateMergeBoundaryOverlay()
{
    PlanarMergeOverlay& overlay = m_view.scene().merge();
    overlay.setMergeDragging(!m_dragged.empty());
    overlay.setMergeCursor(m_snapped ? Flat(selectedRing()[m_selected.vertex]) : osg::Vec3d(),
                           m_snapped);
    overlay.setMergeBoundaries(NamedLines(m_polygons, &Polygons::value_type::ring), m_selected.line,
                               m_selected.vertex);
    m_view.update();
}

} // namespace Terrolan
