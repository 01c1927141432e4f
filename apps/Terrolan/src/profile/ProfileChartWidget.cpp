#include "profile/ProfileChartWidget.h"

#include "profile/ProfileChartPainter.h"

#include <QMouseEvent>
#include <QToolTip>

#include <algorithm>
#include <cmath>

namespace Terrolan {

namespace {

constexpr double HoverRadius = 10;
constexpr double MeasureRadius = 14;

QString Metres(double value)
{
    return QString::number(value, 'f', 3);
}

} // namespace

ProfileChartWidget::ProfileChartWidget(QWidget* parent) : QWidget(parent)
{
    setMinimumSize(420, 260);
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    setToolTip("滚轮缩放，按住左键拖动，双击恢复；量距模式下依次点击两个点");
}

void ProfileChartWidget::clearProfile()
{
    m_selection = {};
    m_look.highlightedStrip = -1;
    setPoints({}, false);
}

void ProfileChartWidget::clearProfilePoints()
{
    m_look.pointCloudMode = false;
    setPoints({}, false);
}

void ProfileChartWidget::setStripProfile(JqDomain::FlightLayerProfileExtractionResult result)
{
    m_look.pointCloudMode = false;
    m_selection = result.selection;
    setPoints(ProfilePoints(std::move(result.points)), true);
}

void ProfileChartWidget::setPointCloudProfile(const JqDomain::PointCloudProfileResult& result)
{
    setPointCloudProfileMode(true);
    m_selection = {result.startX, result.startY, result.endX, result.endY, result.totalWidth};
    setPoints(ProfilePoints(result.points), true);
}

void ProfileChartWidget::setPointCloudProfileMode(bool on)
{
    m_look.pointCloudMode = on;
    if (on) {
        m_look.highlightedStrip = -1;
        if (m_look.showCorrected)
            setShowCorrected(false);
    }
    update();
}

void ProfileChartWidget::setProfileContext(int colourMode, bool hasRgb, double zMin, double zMax)
{
    m_look.colourMode = colourMode;
    m_look.hasRgb = hasRgb;
    m_look.zMin = zMin;
    m_look.zMax = zMax;
    update();
}

void ProfileChartWidget::setHighlightedStrip(int strip)
{
    m_look.highlightedStrip = strip;
    m_hoverIndex = -1;
    QToolTip::hideText();
    update();
}

void ProfileChartWidget::setShowCorrected(bool on)
{
    m_look.showCorrected = on;
    forgetFit();
}

void ProfileChartWidget::setMeasureMode(bool on)
{
    m_measureMode = on;
    clearMarks();
    restoreCursor();
    if (on)
        setFocus(Qt::OtherFocusReason);
}

void ProfileChartWidget::setPointSize(double pixels)
{
    m_look.pointSize = std::clamp(pixels, 1.0, 10.0);
    update();
}

void ProfileChartWidget::setPoints(ProfilePoints points, bool hasProfile)
{
    m_points = std::move(points);
    m_hasProfile = hasProfile;
    clearMarks();
    forgetFit();
}

void ProfileChartWidget::forgetFit()
{
    m_viewport.reset();
    m_lastDragPosition.reset();
    restoreCursor();
    update();
}

void ProfileChartWidget::clearMarks()
{
    m_hoverIndex = m_measureFirst = m_measureSecond = -1;
    update();
}

void ProfileChartWidget::restoreCursor()
{
    if (m_measureMode)
        setCursor(Qt::CrossCursor);
    else
        unsetCursor();
}

ProfileViewport& ProfileChartWidget::fitted() const
{
    if (!m_viewport)
        m_viewport = m_points.fittedViewport(m_look);
    return *m_viewport;
}

const ProfileViewport& ProfileChartWidget::viewport() const
{
    return fitted();
}

QRectF ProfileChartWidget::plotRect() const
{
    return QRectF(rect()).adjusted(64, 28, -24, -48);
}

QPointF ProfileChartWidget::pixelOf(int index) const
{
    const auto& point = m_points.at(index);
    return viewport().toPixel(plotRect(), point.distance, ProfilePoints::height(point, m_look));
}

bool ProfileChartWidget::isOverPoints(QPointF position) const
{
    return !m_points.isEmpty() && !plotRect().isEmpty() && plotRect().contains(position);
}

int ProfileChartWidget::hitTest(QPointF position, double radius) const
{
    return m_points.hitTest(viewport(), plotRect(), m_look, position, radius);
}

void ProfileChartWidget::mousePressEvent(QMouseEvent* event)
{
    if (m_measureMode && event->button() == Qt::RightButton) {
        clearMarks();
    } else if (event->button() != Qt::LeftButton || !isOverPoints(event->position())) {
        QWidget::mousePressEvent(event);
    } else if (m_measureMode) {
        measureAt(event->position());
    } else {
        m_lastDragPosition = event->position();
        setCursor(Qt::ClosedHandCursor);
    }
}

void ProfileChartWidget::measureAt(QPointF position)
{
    setFocus(Qt::MouseFocusReason);
    const int hit = hitTest(position, MeasureRadius);
    if (hit < 0)
        return;
    if (m_measureSecond >= 0)
        clearMarks();
    (m_measureFirst < 0 ? m_measureFirst : m_measureSecond) = hit;
    m_hoverIndex = hit;
    update();
}

void ProfileChartWidget::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !m_lastDragPosition)
        return QWidget::mouseReleaseEvent(event);
    m_lastDragPosition.reset();
    setCursor(plotRect().contains(event->position()) ? Qt::OpenHandCursor : Qt::ArrowCursor);
}

void ProfileChartWidget::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || m_measureMode || !isOverPoints(event->position()))
        return QWidget::mouseDoubleClickEvent(event);
    forgetFit();
    setCursor(Qt::OpenHandCursor);
}

void ProfileChartWidget::mouseMoveEvent(QMouseEvent* event)
{
    if (!event->buttons().testFlag(Qt::LeftButton))
        m_lastDragPosition.reset();
    if (!m_lastDragPosition || plotRect().isEmpty())
        return hover(*event);
    fitted().pan(plotRect(), event->position() - *m_lastDragPosition);
    m_lastDragPosition = event->position();
    update();
}

void ProfileChartWidget::hover(const QMouseEvent& event)
{
    const bool over = isOverPoints(event.position());
    setHover(over ? hitTest(event.position(), HoverRadius) : -1);
    if (m_hoverIndex >= 0)
        QToolTip::showText(event.globalPosition().toPoint(), describe(m_hoverIndex), this);
    if (over && !m_measureMode)
        setCursor(Qt::OpenHandCursor);
    else
        restoreCursor();
}

void ProfileChartWidget::setHover(int index)
{
    if (index < 0)
        QToolTip::hideText();
    if (std::exchange(m_hoverIndex, index) != index)
        update();
}

void ProfileChartWidget::wheelEvent(QWheelEvent* event)
{
    if (!isOverPoints(event->position()))
        return QWidget::wheelEvent(event);
    event->accept();
    if (const int angle = event->angleDelta().y(); angle != 0) {
        fitted().zoom(plotRect(), event->position(), angle / 120.0);
        update();
    }
}

void ProfileChartWidget::keyPressEvent(QKeyEvent* event)
{
    if (m_measureMode && event->key() == Qt::Key_Escape)
        clearMarks();
    else
        QWidget::keyPressEvent(event);
}

void ProfileChartWidget::leaveEvent(QEvent*)
{
    setHover(-1);
    if (!m_lastDragPosition)
        restoreCursor();
}

bool ProfileChartWidget::event(QEvent* event)
{
    // The hint on using the chart must not replace a point's values once the mouse rests.
    if (event->type() == QEvent::ToolTip && m_hoverIndex >= 0)
        return true;
    return QWidget::event(event);
}

QString ProfileChartWidget::describe(int index) const
{
    const auto& point = m_points.at(index);
    const QString distance = Metres(point.distance);
    const QString z = Metres(ProfilePoints::height(point, m_look));
    QString text = m_look.pointCloudMode ? QString("水平距离：%1 m\n高程：%2 m").arg(distance, z)
                                         : QString("航带：%1\n水平距离：%2 m\n高程：%3 m")
                                               .arg(StripLabel(point.stripIndex), distance, z);
    if (point.hasResidual)
        text += QString("\n法向残差：%1 m").arg(Metres(ProfilePoints::residual(point, m_look)));
    return text;
}

QString ProfileChartWidget::measurement() const
{
    if (m_measureSecond < 0)
        return {};
    const auto& from = m_points.at(m_measureFirst);
    const auto& to = m_points.at(m_measureSecond);
    const double along = std::abs(to.distance - from.distance);
    const double up = ProfilePoints::height(to, m_look) - ProfilePoints::height(from, m_look);
    const QString slope = Metres(std::hypot(along, up));
    if (m_look.pointCloudMode)
        return QString("Δ水平 %1 m   Δ高程 %2 m   斜距 %3 m").arg(Metres(along), Metres(up), slope);
    return QString("航带 %1 → %2   Δ水平 %3 m   Δ高程 %4 m   斜距 %5 m")
        .arg(StripLabel(from.stripIndex), StripLabel(to.stripIndex), Metres(along), Metres(up),
             slope);
}

QString ProfileChartWidget::title() const
{
    QString text = m_look.pointCloudMode  ? "点云二维剖面"
                   : !m_hasProfile        ? "二维全量剖面"
                   : m_look.showCorrected ? "改正后二维剖面"
                                          : "原始二维剖面";
    if (m_hasProfile)
        text = QString("%1：%2 点，总宽度 %3 米")
                   .arg(text)
                   .arg(m_points.count())
                   .arg(m_selection.totalWidth, 0, 'f', 2);
    if (!m_look.pointCloudMode && m_look.highlightedStrip >= 0)
        text += QString("  ·  高亮航带 %1").arg(m_look.highlightedStrip + 1);
    return text;
}

QString ProfileChartWidget::prompt() const
{
    return m_hasProfile            ? "当前剖面带内没有原始点"
           : m_look.pointCloudMode ? "请在当前点云视图中选择剖面起点和终点"
                                   : "请在三维点云中绘制剖面起点和终点";
}

void ProfileChartWidget::paintEvent(QPaintEvent*)
{
    const QRectF plot = plotRect();
    ProfileChartPainter painter(*this, plot);
    painter.drawTitle(title());
    if (m_points.isEmpty())
        return painter.drawPrompt(prompt());

    painter.drawPoints(
        m_points.picture(viewport(), plot.size().toSize(), devicePixelRatioF(), m_look));
    painter.drawAxisCaptions(viewport().heights());
    if (!m_look.pointCloudMode)
        painter.drawStripLegend(m_points.strips(), m_look.highlightedStrip);
    if (m_hoverIndex >= 0)
        painter.drawHoverRing(pixelOf(m_hoverIndex), m_look.pointSize + 4);
    if (m_measureFirst >= 0)
        painter.drawMeasuringPoint(pixelOf(m_measureFirst));
    if (m_measureSecond >= 0)
        painter.drawMeasurement(pixelOf(m_measureFirst), pixelOf(m_measureSecond), measurement());
}

} // namespace Terrolan
