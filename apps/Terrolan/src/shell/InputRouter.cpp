#include "shell/InputRouter.h"

#include "shell/ViewArea.h"

#include <QKeyEvent>
#include <QToolTip>
#include <QWidget>

#include <algorithm>

namespace Terrolan {

namespace {

constexpr int HoverQueryMs = 80;
constexpr double ClickSlackPixels = 4;

std::optional<ViewEvent> ToViewEvent(ViewKind view, const QEvent& event)
{
    const auto pointing = [&](ViewEvent::Type type) {
        const auto& point = static_cast<const QSinglePointEvent&>(event);
        return ViewEvent{
            view,           type,           point.position(), point.globalPosition().toPoint(),
            point.button(), point.buttons()};
    };
    switch (event.type()) {
    case QEvent::MouseButtonPress:
        return pointing(ViewEvent::Press);
    case QEvent::MouseButtonRelease:
        return pointing(ViewEvent::Release);
    case QEvent::MouseMove:
        return pointing(ViewEvent::Move);
    case QEvent::Wheel:
        return pointing(ViewEvent::Wheel);
    case QEvent::Leave:
        return ViewEvent{view, ViewEvent::Leave};
    default:
        return std::nullopt;
    }
}

bool IsEscape(const QEvent& event)
{
    return event.type() == QEvent::KeyPress &&
           static_cast<const QKeyEvent&>(event).key() == Qt::Key_Escape;
}

bool IsHover(const ViewEvent& event)
{
    return event.type == ViewEvent::Move && event.buttons == Qt::NoButton;
}

bool AnyTool(const std::map<ToolRule, ViewTool>& tools, std::function<bool()> ViewTool::*question)
{
    return std::ranges::any_of(tools, [&](const auto& entry) {
        const auto& ask = entry.second.*question;
        return ask && ask();
    });
}

} // namespace

bool IsWithinClick(QPointF press, QPointF now)
{
    return (now - press).manhattanLength() <= ClickSlackPixels;
}

InputRouter::InputRouter(QWidget& window, ViewArea& views) : m_window(window), m_views(views)
{
    connect(&views, &ViewArea::viewAdded, this,
            [this](ViewKind view) { m_views.window(view)->installEventFilter(this); });
}

bool InputRouter::isToolActive() const
{
    return m_views.isProfileMode() || AnyTool(m_tools, &ViewTool::blocksPicking);
}

bool InputRouter::isToolActive(ToolRule rule) const
{
    const auto tool = m_tools.find(rule);
    return tool != m_tools.end() && tool->second.blocksPicking && tool->second.blocksPicking();
}

bool InputRouter::isPlacingPoints() const
{
    return AnyTool(m_tools, &ViewTool::placesPoints);
}

void InputRouter::installPicking(Pick pick, Snap snap)
{
    m_pick = std::move(pick);
    m_snap = std::move(snap);
}

std::optional<PointCloudHit> InputRouter::pickPointCloudAt(ViewKind view, QPointF position) const
{
    return m_pick && !m_stopped ? m_pick(view, position) : std::nullopt;
}

std::optional<JqDomain::CoordinatePoint>
InputRouter::queryPointCloudFocusDetail(ViewKind view, QPointF position) const
{
    return m_snap && !m_stopped ? m_snap(view, position) : std::nullopt;
}

void InputRouter::showPickedPointMarker(ViewKind view, const PointCloudHit& hit)
{
    m_pickedLayerId = hit.layerId;
    if (const auto& show = m_views.hooks(view).showPickMarker)
        show(JqDomain::CoordinatePoint{hit.x, hit.y, hit.z});
}

void InputRouter::clearPointCloudHover()
{
    m_pickedLayerId = {};
    m_press.reset();
    for (const ViewKind view : AllViews)
        if (const auto& show = m_views.hooks(view).showPickMarker)
            show(std::nullopt);
    QToolTip::hideText();
}

bool InputRouter::eventFilter(QObject* watched, QEvent* event)
{
    if (m_stopped)
        return false;
    for (const ViewKind view : AllViews) {
        if (watched != m_views.window(view))
            continue;
        // A move always goes on to the view, which shows the position. Its camera stays where it is
        // when it hasn't seen the button go down.
        if (const auto viewEvent = ToViewEvent(view, *event))
            return route(*viewEvent) && viewEvent->type != ViewEvent::Move;
        if (view != ViewKind::Globe && IsEscape(*event))
            clearPointCloudHover();
    }
    return false;
}

bool InputRouter::route(const ViewEvent& event)
{
    const bool onMap = event.view != ViewKind::Globe;
    if (onMap)
        followHover(event);
    if (offer(event, ToolRule::GlobeDrawing, ToolRule::Profile))
        return true;
    if (onMap)
        noteInteraction(event);
    if (offer(event, ToolRule::MergeBoundary, ToolRule::ConstraintLines))
        return true;
    if (onMap && !m_stopped)
        handleViewPickEvent(event);
    return false;
}

bool InputRouter::offer(const ViewEvent& event, ToolRule first, ToolRule last)
{
    for (const auto& [rule, tool] : m_tools)
        if (first <= rule && rule <= last && !m_stopped && tool.handle && tool.handle(event))
            return true;
    return false;
}

void InputRouter::followHover(const ViewEvent& event)
{
    if (!isPlacingPoints())
        return;
    if (event.type == ViewEvent::Leave) {
        clearPointCloudHover();
    } else if (IsHover(event) &&
               (!m_sinceHoverQuery.isValid() || m_sinceHoverQuery.elapsed() >= HoverQueryMs)) {
        m_sinceHoverQuery.start();
        queryPointCloudFocusDetail(event.view, event.position);
    }
}

void InputRouter::noteInteraction(const ViewEvent& event)
{
    if (event.type == ViewEvent::Leave)
        return;
    if (!IsHover(event) || (event.view == ViewKind::Projected && isPlacingPoints()))
        m_views.noteInteraction(event.view);
}

void InputRouter::handleViewPickEvent(const ViewEvent& event)
{
    if (isToolActive()) {
        m_press.reset();
        return;
    }
    const bool left = event.button == Qt::LeftButton;
    const bool atPress =
        m_press && m_press->view == event.view && IsWithinClick(m_press->position, event.position);
    if (event.type == ViewEvent::Press) {
        m_press = left ? std::optional(Press{event.view, event.position}) : std::nullopt;
    } else if (event.type == ViewEvent::Move && !atPress) {
        m_press.reset();
    } else if (event.type == ViewEvent::Release) {
        m_press.reset();
        if (left && atPress)
            showPointAt(event);
    }
}

void InputRouter::showPointAt(const ViewEvent& event)
{
    clearPointCloudHover();
    const auto hit = pickPointCloudAt(event.view, event.position);
    if (!hit)
        return;
    showPickedPointMarker(event.view, *hit);
    const auto metres = [](double value) { return QString::number(value, 'f', 6); };
    QToolTip::showText(event.globalPosition,
                       QString("图层：%1\n东坐标：%2 m\n北坐标：%3 m\n高程：%4 m")
                           .arg(hit->layerName, metres(hit->x), metres(hit->y), metres(hit->z)),
                       &m_window);
}

} // namespace Terrolan
