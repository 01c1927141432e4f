#include "vector/DrawingController.h"

#include "forms/Choosers.h"
#include "forms/Questions.h"
#include "layers/LayerPaths.h"
#include "layers/LayerTreeWidget.h"
#include "shell/WithNote.h"
#include "shell/WorkbenchContext.h"
#include "vector/ConstraintDxfWriter.h"
#include "vector/MapSystem.h"
#include "vector/VectorBounds.h"
#include "vector/VectorOverlays.h"

#include <QMainWindow>
#include <QMessageBox>

namespace Terrolan {

using JqDomain::CoordinatePoint;

namespace {

/// A closed line stays closed.
void MoveVertex(JqAlgorithm::Polyline& line, int vertex, const CoordinatePoint& to)
{
    if (JqAlgorithm::IsClosedPolyline(line) && (vertex == 0 || vertex == std::ssize(line) - 1))
        line.front() = line.back() = to;
    else
        line[vertex] = to;
}

void DeleteVertex(JqAlgorithm::Polyline& line, int vertex)
{
    const bool wasClosed = JqAlgorithm::IsClosedPolyline(line);
    const bool wasLast = vertex == std::ssize(line) - 1;
    line.erase(line.begin() + vertex);
    if (wasClosed && wasLast)
        line.front() = line.back();
    else if (wasClosed && vertex == 0)
        line.back() = line.front();
}

/// As high as the line is there.
CoordinatePoint OnSegment(const CoordinatePoint& a, const CoordinatePoint& b,
                          const CoordinatePoint& foot)
{
    const double length = JqAlgorithm::PlaneDistance(a, b);
    const double share = length > 0 ? JqAlgorithm::PlaneDistance(a, foot) / length : 0;
    return {foot.x, foot.y, std::lerp(a.z, b.z, share)};
}

} // namespace

bool DrawingController::handleEditingEvent(const ViewEvent& event)
{
    if (!m_selection.dragging)
        return event.type == ViewEvent::Press && handleEditingPress(event);
    if (event.type == ViewEvent::Wheel || event.type == ViewEvent::Leave)
        return false;
    // Also when the release has gone astray.
    if (!event.buttons.testFlag(Qt::LeftButton))
        endDrag();
    else if (event.type == ViewEvent::Move)
        dragVertex(event);
    return true;
}

bool DrawingController::handleEditingPress(const ViewEvent& event)
{
    if (event.button != Qt::LeftButton && event.button != Qt::RightButton)
        return false;
    const auto ground = pickGroundOrComplain(event);
    if (!ground)
        return false;
    const auto& [point, tolerance, _] = *ground;
    const ShownLines shown = shownLines(event.view);
    const LineEditSession session = buildConstraintSession(event.view, shown);
    if (event.button == Qt::LeftButton)
        return session.handlePress(shown.polylines, point, tolerance);

    // Away from the selected line the right button belongs to the camera.
    const int selected = session.contextMenu.line;
    if (selected < 0 || !FindNearestLineSegment({shown.polylines[selected]}, point, tolerance))
        return false;
    session.handleContextMenuAction(shown.polylines, point, tolerance, event.globalPosition);
    return true;
}

LineEditSession DrawingController::buildConstraintSession(ViewKind view, const ShownLines& shown)
{
    LineEditSession session;
    auto& press = session.interaction;
    press.isLineSelected = [this, &shown](int line) { return shown.ids[line] == m_selection.line; };
    press.beginVertexDrag = [this, &shown](int line, int vertex) {
        const LayerId id = shown.ids[line];
        m_selection = {id, vertex, true, findVectorFeature(id)->points[vertex].z};
        updateOverlays();
    };
    press.selectLine = [this, &shown](int line) { selectVectorConstraintLine(shown.ids[line]); };
    press.clearSelection = [this] { clearSelection(); };

    ConstraintLineItem* line = findVectorFeature(m_selection.line);
    if (!line)
        return session;
    session.vertices = {.vertexCount = int(line->points.size()),
                        .minimumVertexCount = JqAlgorithm::IsClosedPolyline(line->points) ? 4 : 2,
                        .selectedVertex = &m_selection.vertex,
                        .deleteVertex = [line](int vertex) { DeleteVertex(line->points, vertex); },
                        .refresh = [this] { updateOverlays(); }};
    const LineEditSession edit = session;
    session.contextMenu.line = shown.indexOf(line->id);
    session.contextMenu.deleteVertex = [edit](int vertex) { edit.applyVertexDeletion(vertex); };
    session.contextMenu.insertVertex = [=, this](int segment, const CoordinatePoint& foot) {
        auto& points = line->points;
        CoordinatePoint place = OnSegment(points[segment], points[segment + 1], foot);
        if (view == ViewKind::Projected || line->id.kind == LayerKind::SharedLine)
            place = overGround(place, false);
        edit.applyVertexInsertion(
            segment, [&](int vertex) { points.insert(points.begin() + vertex, place); });
    };
    return session;
}

void DrawingController::dragVertex(const ViewEvent& event)
{
    ConstraintLineItem& line = *findVectorFeature(m_selection.line);
    m_overlays.hideSnapMarker();
    auto point = pickCloudPoint(event);
    auto ground = point ? std::nullopt : pickGround(event);
    if (!point && !ground)
        return;
    if (ground) {
        if (event.view == ViewKind::Planar)
            ground->point.z = m_selection.height; // not that of a point passed on the way
        const ShownLines shown = shownLines(event.view);
        const auto near = FindSnapVertex(shown.polylines, ground->point, ground->tolerance,
                                         {{shown.indexOf(line.id), m_selection.vertex}});
        if (near) {
            CoordinatePoint target = shown.polylines[near->line][near->vertex];
            if (event.view == ViewKind::Planar && line.id.kind == LayerKind::Line)
                target.z = m_selection.height;
            ground->point = target;
            ground->isOnSurface = target.z != 0;
        }
        point = settle(ground->point, ground->isOnSurface, line.id.kind, event.view);
        if (near)
            m_overlays.showSnapMarker(event.view, *point);
    }
    MoveVertex(line.points, m_selection.vertex, *point);
    updateOverlays();
    m_context.messages.showStatus("已移动节点" + remarkOnHeight(*point));
}

void DrawingController::endDrag()
{
    m_selection.dragging = false;
    m_overlays.hideSnapMarker();
    m_context.input.clearPointCloudHover();
    updateOverlays();
}

void DrawingController::selectVectorConstraintLine(const LayerId& id)
{
    const ConstraintLineItem* line = findVectorFeature(id);
    if (!line)
        return;
    m_selection = {.line = id};
    for (const ViewKind view : {ViewKind::Planar, ViewKind::Projected}) {
        LayerTreeWidget& tree = m_context.layers.tree(view);
        const QSignalBlocker quiet(tree);
        if (line->id.isIn(view))
            tree.setCurrentLayer(id);
        else
            tree.clearSelection();
    }
    updateOverlays();
}

void DrawingController::clearSelection()
{
    // A click on a line that the tree still shows as selected would tell nobody.
    for (const ViewKind view : {ViewKind::Planar, ViewKind::Projected})
        if (LayerTreeWidget& tree = m_context.layers.tree(view);
            !m_selection.line.isEmpty() && tree.currentLayerId() == m_selection.line)
            tree.setCurrentLayer({});
    m_selection = {};
    updateOverlays();
}

bool DrawingController::zoomToConstraintLine(const LayerId& id, const QString& label)
{
    const ConstraintLineItem* line = findVectorFeature(id);
    if (!line)
        return false;
    selectVectorConstraintLine(id);
    m_context.views.bringToFront(line->id.isIn(ViewKind::Projected) ? ViewKind::Projected
                                                                    : ViewKind::Planar);
    for (const ViewKind view : {ViewKind::Planar, ViewKind::Projected}) {
        if (!line->id.isIn(view))
            continue;
        osg::BoundingBoxd box;
        ExpandBounds(box, placedIn(view, line->points));
        ZoomMapViewTo(m_context.views, view, WidenedBounds(box, 0.15, 1));
    }
    m_context.messages.appendLog(QString("已缩放至约束线：%1").arg(label));
    return true;
}

/// Asks when some of them have no true height.
bool DrawingController::maySave(const LineSet& lines) const
{
    qsizetype groundless = 0;
    for (const auto& line : lines)
        groundless += countGroundless(line);
    return groundless == 0 ||
           RoVuzizUi::Confirm(
               &m_context.window, "保存约束线 DXF",
               QString("有 %1 个节点没有点到地表，高程只是暂记的值。仍然保存吗？").arg(groundless));
}

void DrawingController::saveConstraintLinesDxf()
{
    LineSet lines;
    const auto add = [&](const ConstraintLineItem& line) {
        if (line.id.view != ViewKind::Globe && line.points.size() >= 2)
            lines.push_back(line.points);
    };
    std::ranges::for_each(m_lines, add);
    if (m_drawing)
        add(m_drawing->line);
    QWidget* owner = &m_context.window;
    if (lines.empty()) {
        QMessageBox::information(owner, "保存 DXF", "当前没有可保存的约束线。");
        return;
    }
    if (!maySave(lines))
        return;

    const QString path = RoVuzizUi::ChooseSaveFile(
        owner, {"保存约束线 DXF", "DXF 文件 (*.dxf)", {}, "constraint_lines.dxf"});
    if (path.isEmpty())
        return;
    if (!DeVozIO::WriteConstraintLinesDxf(lines, path.toStdString())) {
        QMessageBox::warning(owner, "保存 DXF 失败", QString("无法写出 DXF 文件：%1").arg(path));
        return;
    }
    m_saved = std::move(lines);
    m_savedIds.clear();
    for (const ConstraintLineItem& line : m_lines)
        if (line.id.view != ViewKind::Globe)
            m_savedIds.push_back(line.id);
    QString note = UtmNote(m_context, ViewKind::Planar);
    if (note.isEmpty())
        note = UtmNote(m_context, ViewKind::Projected);
    m_context.messages.appendLog(WithNote("已保存约束线 DXF：" + ShownPath(path), note));
    m_context.messages.showStatus(WithNote("已保存约束线 DXF", note));
}

} // namespace Terrolan
