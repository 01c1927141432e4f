#include "vector/DrawingController.h"

#include "forms/Questions.h"
#include "globe/GlobeController.h"
#include "globe/osgQOpenGLWidget.h"
#include "projected/Projected3DWidget.h"
#include "shell/WorkbenchContext.h"
#include "vector/GroundPlacement.h"
#include "vector/VectorOverlays.h"

#include <QMainWindow>
#include <QMessageBox>

namespace Terrolan {

using JqDomain::CoordinatePoint;

namespace {

std::optional<PickQuery> PickOnGlobe(const osgQOpenGLWidget& globe, QPointF position)
{
    const auto ground = globe.pickGeoPoint(position);
    if (!ground)
        return std::nullopt;
    const Globe::GeoExtent seen = globe.visibleGeoExtent();
    const double degreesPerPixel = std::max(seen.height() / std::max(globe.height(), 1),
                                            seen.width() / std::max(globe.width(), 1));
    const auto [longitude, latitude, height] = *ground;
    return PickQuery{{longitude, latitude, height}, std::max(10 * degreesPerPixel, 1e-6)};
}

std::optional<PickQuery> PickOnSurface(const Projected3DWidget& view, QPointF position)
{
    const auto ground = view.pickSurfacePoint(position);
    if (!ground)
        return std::nullopt;
    return PickQuery{{ground->x(), ground->y(), ground->z()},
                     PickTolerance(view.viewCenterAndScale().unitsPerPixel),
                     ground->isOnSurface};
}

// A line that is being drawn has no number yet.
const LayerId SharedDrawing{ViewKind::Planar, LayerKind::SharedLine};

bool IsConstraintLine(const LayerId& id)
{
    return id.kind == LayerKind::SharedLine ||
           (id.kind == LayerKind::Line && id.view != ViewKind::Globe);
}

} // namespace

int DrawingController::ShownLines::indexOf(const LayerId& id) const
{
    const auto found = std::ranges::find(ids, id);
    return found == ids.end() ? -1 : int(found - ids.begin());
}

DrawingController::DrawingController(WorkbenchContext& context, GlobeController& globe,
                                     VectorOverlays& overlays)
    : m_context(context), m_globe(globe), m_overlays(overlays)
{
    bindCommands();
    bindKeys();
    addLayerFamilies();
    context.unsaved.add([this] { return describeUnsaved(); });
    context.unsaved.add([this] { return describeDeleted(); });

    ViewTool onGlobe;
    onGlobe.handle = [this](const ViewEvent& event) {
        return event.view == ViewKind::Globe && m_drawing && handleDrawingEvent(event);
    };
    context.input.addTool(ToolRule::GlobeDrawing, std::move(onGlobe));
    context.input.addTool(ToolRule::ConstraintLines,
                          {.handle = std::bind_front(&DrawingController::handle, this),
                           .blocksPicking = [this] { return m_drawing || m_selection.dragging; },
                           .placesPoints = [this] { return m_drawing.has_value(); }});
}

void DrawingController::bindCommands()
{
    CommandTable& commands = m_context.commands;
    commands.bind(Command::DrawLine, [this] { startDrawing(false); });
    commands.bind(Command::DrawPolygon, [this] { startDrawing(true); });
    commands.bind(Command::FinishLine, [this] { finishDrawing(false); });
    commands.bind(Command::ClosePolygon, [this] { finishDrawing(true); });
    commands.bind(Command::ClearDrawing, [this] { clearDrawing(); });
}

void DrawingController::bindKeys()
{
    const auto bind = [this](QAction& action, Qt::Key key, void (DrawingController::*act)()) {
        action.setShortcut(key);
        m_context.window.addAction(&action);
        QObject::connect(&action, &QAction::triggered, &action, [=, this] { (this->*act)(); });
    };
    bind(m_giveUp, Qt::Key_Escape, &DrawingController::giveUpDrawing);
    bind(m_takeBack, Qt::Key_Backspace, &DrawingController::takeBackPoint);
    setDrawing({});
}

void DrawingController::setDrawing(std::optional<Drawing> drawing)
{
    m_drawing = std::move(drawing);
    m_giveUp.setEnabled(m_drawing.has_value());
    m_takeBack.setEnabled(m_drawing.has_value());
    // Qt runs neither of two commands that share a key.
    m_context.commands.action(Command::BuildingCancel)
        .setShortcut(m_drawing ? QKeySequence() : QKeySequence(Qt::Key_Escape));
}

void DrawingController::addLayerFamilies()
{
    LayerFamily family;
    family.owns = [](const LayerId& id) {
        return id.kind == LayerKind::Line && id.view == ViewKind::Globe;
    };
    family.show = [this](const LayerId& id, bool visible) {
        ConstraintLineItem* line = findVectorFeature(id);
        if (line)
            line->visible = visible;
        updateOverlays();
        return line != nullptr;
    };
    family.remove = [this](const LayerId& id) {
        const auto removed =
            std::erase_if(m_lines, [&](const ConstraintLineItem& line) { return line.id == id; });
        if (!findVectorFeature(m_selection.line))
            m_selection = {};
        if (m_lines.empty())
            m_savedIds.clear();
        updateOverlays();
        return removed > 0;
    };
    family.isUnsaved = [this](const LayerId& id) {
        const ConstraintLineItem* line = findVectorFeature(id);
        return line && !isSaved(*line);
    };
    m_context.layers.addFamily(family);

    family.reordered = [this](ViewKind view) {
        if (view != ViewKind::Projected)
            return;
        for (ConstraintLineItem& line : m_lines) // there may be ground now
            takeSharedHeights(line);
        updateOverlays();
    };
    family.owns = IsConstraintLine;
    family.zoom = std::bind_front(&DrawingController::zoomToConstraintLine, this);
    family.selected = [this](const LayerId& id) {
        if (IsConstraintLine(id))
            selectVectorConstraintLine(id);
        else
            clearSelection();
    };
    family.menuEntries = [this](const LayerId&) {
        const auto explainDwg = [this] {
            QMessageBox::information(&m_context.window, "保存 DWG",
                                     "当前环境缺少 DWG 写出依赖，暂不能写出 DWG；请先保存为 DXF。");
        };
        return std::vector<LayerMenuEntry>{{"保存DXF", [this] { saveConstraintLinesDxf(); }},
                                           {"保存DWG", explainDwg}};
    };
    m_context.layers.addFamily(std::move(family));
}

bool DrawingController::handle(const ViewEvent& event)
{
    if (event.view == ViewKind::Globe)
        return false;
    // The profile mode hides the lines, and nobody should move a vertex unseen.
    return m_drawing ? handleDrawingEvent(event)
                     : !m_context.views.isProfileMode() && handleEditingEvent(event);
}

void DrawingController::startDrawing(bool polygon)
{
    if (m_context.views.isProfileMode()) // it hides the lines
        return m_context.messages.showStatus("请先关闭点云剖面，再开始绘制");
    if (m_drawing && m_drawing->line.points.size() >= 2)
        finishDrawing(false);
    if (m_context.input.isToolActive(ToolRule::BuildingPolygon)) // it would take the clicks
        m_context.commands.action(Command::BuildingCancel).trigger();
    setDrawing(Drawing{polygon, {}, {}});
    clearSelection();
    m_context.messages.appendLog(polygon ? "已开始绘制多边形：左键加点（带捕捉），右键闭合。"
                                         : "已开始绘制线：左键加点（带捕捉），右键完成。");
    m_context.messages.showStatus(polygon ? "正在绘制多边形：右键闭合，退格键撤回一点，Esc 放弃"
                                          : "正在绘制线：右键完成，退格键撤回一点，Esc 放弃");
}

void DrawingController::giveUpDrawing()
{
    if (isDrawingUnsaved() &&
        !RoVuzizUi::MayDiscard(
            &m_context.window, "放弃绘制",
            {QString("正在绘制的线，共 %1 个点").arg(m_drawing->line.points.size())}))
        return;
    dropDrawing();
    m_context.messages.showStatus("已放弃绘制");
}

void DrawingController::dropDrawing()
{
    setDrawing({});
    m_overlays.hideSnapMarker();
    m_context.input.clearPointCloudHover();
    updateOverlays();
}

void DrawingController::takeBackPoint()
{
    auto& points = m_drawing->line.points;
    if (points.empty())
        return;
    points.pop_back();
    m_overlays.hideSnapMarker();
    updateOverlays();
    m_context.messages.showStatus(QString("已撤回一点，剩余：%1").arg(points.size()));
}

void DrawingController::finishDrawing(bool closePolygon)
{
    if (m_drawing && m_drawing->line.points.size() < 2)
        return giveUpDrawing();
    if (!m_drawing || (closePolygon && m_drawing->line.points.size() < 3))
        return m_context.messages.showStatus(closePolygon ? "闭合多边形至少需要 3 个点"
                                                          : "完成线至少需要 2 个点");
    ConstraintLineItem line = std::move(m_drawing->line);
    line.id.source = QString::number(m_nextNumber++);
    const bool onGlobe = line.id.view == ViewKind::Globe;
    // What is a millimetre on the map would be a hundred metres in degrees.
    const bool closed = onGlobe ? line.points.front() == line.points.back()
                                : JqAlgorithm::IsClosedPolyline(line.points);
    if (closePolygon && !closed)
        line.points.push_back(line.points.front());
    m_lines.push_back(line);
    if (!onGlobe)
        m_selection = {.line = line.id};
    dropDrawing();

    m_context.layers.addLayer(line.id, "矢量 " + line.id.source);
    const auto groundless = countGroundless(line.points);
    m_context.messages.report(
        QString(closePolygon ? "已闭合多边形，共 %1 个点" : "已完成线，共 %1 个点")
            .arg(line.points.size()) +
        (groundless ? QString("，其中 %1 个没有点到地表").arg(groundless) : QString()));
}

bool DrawingController::isSaved(const ConstraintLineItem& line) const
{
    return line.id.view != ViewKind::Globe &&
           std::ranges::find(m_saved, line.points) != m_saved.end();
}

bool DrawingController::isDrawingUnsaved() const
{
    return m_drawing && m_drawing->line.points.size() >= 2 && !isSaved(m_drawing->line);
}

QString DrawingController::describeUnsaved() const
{
    auto count =
        std::ranges::count(m_lines, false, std::bind_front(&DrawingController::isSaved, this));
    count += isDrawingUnsaved();
    return count > 0 ? QString("%1 条绘制的线").arg(count) : QString();
}

QString DrawingController::describeDeleted() const
{
    const auto count = std::ranges::count_if(m_savedIds, [this](const LayerId& id) {
        return std::ranges::count(m_lines, id, &ConstraintLineItem::id) == 0;
    });
    return count > 0 ? QString("%1 条线的删除（上次保存的 DXF 中还有）").arg(count) : QString();
}

void DrawingController::clearDrawing()
{
    if (!RoVuzizUi::MayDiscard(&m_context.window, "清空矢量要素", {describeUnsaved()}))
        return;
    const auto former = std::exchange(m_lines, {});
    m_savedIds.clear();
    dropDrawing();
    clearSelection();
    for (const ConstraintLineItem& line : former)
        m_context.layers.dropLayerItem(line.id);
    m_context.messages.appendLog("已清空矢量要素。");
    m_context.messages.showStatus("已清空矢量要素");
}

bool DrawingController::handleDrawingEvent(const ViewEvent& event)
{
    if (event.type == ViewEvent::Press && event.button == Qt::RightButton) {
        finishDrawing(m_drawing->polygon);
        return true;
    }
    const ConstraintLineItem& line = m_drawing->line;
    if (!line.points.empty() && line.id.isIn(ViewKind::Globe) != (event.view == ViewKind::Globe))
        return false;
    if (event.type == ViewEvent::Press)
        return event.button == Qt::LeftButton && addPoint(event);
    // The middle button goes on moving the camera, so that a far vertex can be reached.
    if (event.type != ViewEvent::Move || line.points.empty() ||
        event.buttons.testFlag(Qt::MiddleButton))
        return false;

    if (const auto cloudPoint = pickCloudPoint(event)) {
        m_drawing->cursor = cloudPoint;
    } else if (const auto ground = pickGround(event)) {
        m_drawing->cursor = ground->point;
        if (line.id.kind == LayerKind::SharedLine && event.view == ViewKind::Planar)
            m_drawing->cursor->z = line.points.back().z;
    }
    updateOverlays();
    return true;
}

bool DrawingController::addPoint(const ViewEvent& event)
{
    ConstraintLineItem& line = m_drawing->line;
    if (line.points.empty())
        line.id = event.view != ViewKind::Globe && m_context.views.isDualView()
                      ? SharedDrawing
                      : LayerId{event.view, LayerKind::Line};

    m_overlays.hideSnapMarker();
    auto point = pickCloudPoint(event);
    if (!point) {
        const auto ground = pickGroundOrComplain(event);
        if (!ground)
            return event.view == ViewKind::Projected;
        point = ground->point;
        bool hasHeight = ground->isOnSurface;
        const LineSet others = shownLines(event.view).polylines;
        if (const auto near = FindNearestLineVertex(others, *point, ground->tolerance)) {
            point = others[near->line][near->vertex];
            hasHeight = point->z != 0;
            m_overlays.showSnapMarker(event.view, *point);
        }
        point = settle(*point, hasHeight, line.id.kind, event.view);
    }
    if (line.points.empty() || line.points.back() != *point) // a double click is one point
        line.points.push_back(*point);
    if (!line.id.isIn(event.view))
        shareDrawing();
    m_drawing->cursor.reset();
    updateOverlays();
    m_context.messages.showStatus(QString("已添加点：%1").arg(line.points.size()) +
                                  remarkOnHeight(line.points.back()));
    return true;
}

bool DrawingController::isGroundless(const CoordinatePoint& vertex) const
{
    return std::ranges::find(m_groundless, vertex) != m_groundless.end();
}

qsizetype DrawingController::countGroundless(const JqAlgorithm::Polyline& line) const
{
    const bool isClosed = line.size() > 1 && line.front() == line.back();
    return std::count_if(line.begin() + isClosed, line.end(),
                         std::bind_front(&DrawingController::isGroundless, this));
}

QString DrawingController::remarkOnHeight(const CoordinatePoint& vertex) const
{
    return isGroundless(vertex)
               ? QString("（没有点到地表，高程暂记为 %1 m）").arg(vertex.z, 0, 'f', 2)
               : QString();
}

/// A line that goes on in the other map view shows in both from there on, and lies on the ground.
void DrawingController::shareDrawing()
{
    m_drawing->line.id = SharedDrawing;
    takeSharedHeights(m_drawing->line);
}

void DrawingController::takeSharedHeights(ConstraintLineItem& line)
{
    for (CoordinatePoint& point : line.points)
        if (point.z == 0) // from the planar view, and neither snapped nor on any ground so far
            point = settle(point, false, line.id.kind, ViewKind::Planar);
}

std::optional<PickQuery> DrawingController::pickGround(const ViewEvent& event) const
{
    if (event.view == ViewKind::Planar)
        return BuildPlanarPickQuery(m_context.views, event.position);
    if (event.view == ViewKind::Globe)
        return PickOnGlobe(m_globe.window(), event.position);
    return PickOnSurface(m_context.views.view<Projected3DWidget>(), event.position);
}

std::optional<PickQuery> DrawingController::pickGroundOrComplain(const ViewEvent& event) const
{
    const auto ground = pickGround(event);
    if (!ground && event.view == ViewKind::Projected && event.button == Qt::LeftButton)
        m_context.messages.showStatus("当前位置未拾取到三维点");
    return ground;
}

std::optional<CoordinatePoint> DrawingController::pickCloudPoint(const ViewEvent& event)
{
    if (event.view == ViewKind::Globe)
        return std::nullopt;
    return m_context.input.queryPointCloudFocusDetail(event.view, event.position);
}

/// A vertex as it goes into a line. The planar view knows no heights, so a shared line takes them
/// from the other side.
CoordinatePoint DrawingController::settle(const CoordinatePoint& point, bool hasHeight,
                                          LayerKind kind, ViewKind view)
{
    if (view == ViewKind::Planar && kind == LayerKind::SharedLine)
        return overGround(point, hasHeight);
    if (view == ViewKind::Projected && !hasHeight)
        m_groundless.push_back(point);
    return point;
}

CoordinatePoint DrawingController::overGround(CoordinatePoint point, bool hasHeight)
{
    if (const auto height =
            m_context.views.view<Projected3DWidget>().exactGroundHeight(point.x, point.y))
        point.z = *height;
    else if (!hasHeight)
        m_groundless.push_back(point);
    return point;
}

ConstraintLineItem* DrawingController::findVectorFeature(const LayerId& id)
{
    const auto found = std::ranges::find(m_lines, id, &ConstraintLineItem::id);
    return found == m_lines.end() ? nullptr : &*found;
}

DrawingController::ShownLines DrawingController::shownLines(ViewKind view) const
{
    ShownLines shown;
    for (const ConstraintLineItem& line : m_lines) {
        if (line.visible && line.id.isIn(view)) {
            shown.polylines.push_back(line.points);
            shown.ids.push_back(line.id);
        }
    }
    return shown;
}

/// As high as the view draws it.
JqAlgorithm::Polyline DrawingController::placedIn(ViewKind view, JqAlgorithm::Polyline line) const
{
    if (view == ViewKind::Projected)
        PlaceOnGround(line, m_context.views.view<Projected3DWidget>());
    return line;
}

DrawnShapes DrawingController::shapesOf(ViewKind view) const
{
    DrawnShapes shapes;
    for (const ConstraintLineItem& line : m_lines) {
        if (!line.visible || !line.id.isIn(view))
            continue;
        if (line.id == m_selection.line) {
            shapes.selectedLine = int(shapes.lines.size());
            shapes.selectedVertex = m_selection.vertex;
            shapes.dragging = m_selection.dragging;
        }
        shapes.lines.push_back({line.id, ToOverlayLine(placedIn(view, line.points))});
    }
    if (!m_drawing || m_drawing->line.points.empty() || !m_drawing->line.id.isIn(view))
        return shapes;

    Polyline clicked = ToOverlayLine(placedIn(view, m_drawing->line.points));
    shapes.preview = view == ViewKind::Globe ? clicked : Polyline{clicked.back()};
    if (const auto& cursor = m_drawing->cursor)
        shapes.preview.emplace_back(cursor->x, cursor->y, cursor->z);
    if (shapes.preview.size() < 2)
        shapes.preview.clear();
    if (view != ViewKind::Globe && clicked.size() >= 2)
        shapes.lines.push_back({{}, std::move(clicked)});
    return shapes;
}

/// Another vertex may find ground where one has been.
void DrawingController::forgetFormerPlaces()
{
    JqAlgorithm::Polyline current;
    const auto add = [&](const ConstraintLineItem& line) {
        std::ranges::copy_if(line.points, std::back_inserter(current),
                             std::bind_front(&DrawingController::isGroundless, this));
    };
    std::ranges::for_each(m_lines, add);
    if (m_drawing)
        add(m_drawing->line);
    m_groundless = std::move(current);
}

void DrawingController::updateOverlays()
{
    forgetFormerPlaces();
    for (const ViewKind view : AllViews)
        m_overlays.setDrawn(view, shapesOf(view));
}

} // namespace Terrolan
