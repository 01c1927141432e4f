#include "baselines/GnssResidualChart.h"

#include "tables/GnssTexts.h"

#include <QMouseEvent>
#include <QPainter>
#include <QStyle>
#include <QToolTip>

#include <cmath>

namespace DuVazuVa {

using JqDomain::Gnss::ResidualSample;

GnssResidualChart::GnssResidualChart(GnssResidualModel& model) : m_model(model)
{
    setObjectName("gnssResidualChart");
    setMinimumHeight(140);
    setMouseTracking(true);
    setToolTip("滚轮仅缩放纵轴；横轴始终显示本条基线的完整起止时间");
    connect(&model, &GnssResidualModel::curvesChanged, this, [this] { m_curves = {}; });
    connect(&model, &GnssResidualModel::changed, this, qOverload<>(&QWidget::update));
}

// The timeline above loses the width of its scroll bar.
QRectF GnssResidualChart::plotArea() const
{
    const int scrollBar = style()->pixelMetric(QStyle::PM_ScrollBarExtent);
    return QRectF(TimeAxisLeft, 25, std::max(1, width() - scrollBar - TimeAxisLeft - TimeAxisRight),
                  std::max(30, height() - 78));
}

void GnssResidualChart::paintEvent(QPaintEvent*)
{
    if (m_curves.size() != size() * devicePixelRatio())
        renderCurves();

    QPainter painter(this);
    const QRectF area = plotArea();
    painter.fillRect(rect(), palette().base());
    painter.fillRect(area.adjusted(0, area.height() / 2, 0, 0), palette().alternateBase());
    drawAxes(painter);
    if (m_model.plot().loaded)
        drawTimeLabels(painter);
    if (m_model.hasUsableRange())
        painter.fillRect(TimeBand(m_model.plot(), m_model.rangeStart(), m_model.rangeEnd(), area) &
                             area,
                         QColor(50, 125, 230, 35));
    painter.drawPixmap(0, 0, m_curves);
    if (!m_hasCurves) {
        painter.setPen(palette().color(QPalette::PlaceholderText));
        // Above the zero line, which would cross the words out.
        painter.drawText(area.adjusted(0, 0, 0, -area.height() / 2),
                         Qt::AlignCenter | Qt::TextWordWrap, emptyText());
    }
}

void GnssResidualChart::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::PaletteChange || event->type() == QEvent::StyleChange)
        m_curves = {};
    QWidget::changeEvent(event);
}

void GnssResidualChart::drawAxes(QPainter& painter) const
{
    const QRectF area = plotArea();
    DrawTimeGrid(painter, area, palette());
    painter.setPen(palette().color(QPalette::Text));
    painter.drawText(QRectF(0, 0, 120, 22), Qt::AlignRight, "双差相位残差 (m)");
    for (const int side : {-1, 0, 1}) {
        const double y = area.center().y() - side * area.height() / 2;
        painter.setPen(palette().color(QPalette::Text));
        painter.drawText(QRectF(0, y - 10, 123, 20), Qt::AlignRight | Qt::AlignVCenter,
                         FormatNumberText(side * rangeMetres(), 4));
        painter.setPen(
            QPen(palette().color(QPalette::Mid), 1, side == 0 ? Qt::SolidLine : Qt::DotLine));
        painter.drawLine(QLineF(area.left(), y, area.right(), y));
    }
}

void GnssResidualChart::drawTimeLabels(QPainter& painter) const
{
    const QRectF area = plotArea();
    painter.setPen(palette().color(QPalette::Text));
    for (int step = 0; step <= TimeGridSteps; ++step) {
        const double x = area.left() + area.width() * step / TimeGridSteps;
        painter.drawText(QRectF(x - 35, area.bottom() + 7, 70, 20), Qt::AlignCenter,
                         GpsToUtcDateTime(TimeAtX(m_model.plot(), x, area)).toString("HH:mm:ss"));
    }
    painter.drawText(QRectF(area.left(), area.bottom() + 30, area.width(), 20), Qt::AlignCenter,
                     GpsToUtcDateTime(m_model.plot().startGps).toString("yyyy-MM-dd") + "    UTC");
}

// As separate lines: one long antialiased path wider than a pixel takes some sixty times as long.
void GnssResidualChart::renderCurves()
{
    m_curves = QPixmap(size() * devicePixelRatio());
    m_curves.setDevicePixelRatio(devicePixelRatio());
    m_curves.fill(Qt::transparent);
    m_hasCurves = false;

    QPainter painter(&m_curves);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setClipRect(plotArea().toRect());
    for (const ResidualCurve& curve : m_model.series().curves) {
        if (!m_model.showsCurveOf(curve.satellite))
            continue;
        m_hasCurves = true;
        painter.setPen(QPen(SatelliteColor(curve.satellite, palette()), 1.25));
        painter.drawLines(CurveLines(m_model.plot(), curve, plotArea(), rangeMetres()));
    }
}

QString GnssResidualChart::emptyText() const
{
    if (m_model.isLoading())
        return "正在读取残差…";
    const auto& plot = m_model.plot();
    if (plot.hasResiduals)
        return "所选卫星暂无残差；人工禁用的卫星可在上方重新勾选，重算后查看曲线";
    return plot.isTrajectory ? "动态解算没有残差序列" : "尚无完整残差序列，请点击解算";
}

QString GnssResidualChart::sampleText(const QPointF& at) const
{
    constexpr double ReachPixels = 8;
    const auto& plot = m_model.plot();
    const QRectF area = plotArea();
    const double pointed = TimeAtX(plot, at.x(), area);
    const double reach =
        std::max(plot.interval, ReachPixels * (plot.endGps - plot.startGps) / area.width());
    const ResidualSample* nearest = nullptr;
    double smallest = std::numeric_limits<double>::infinity();
    for (auto sample =
             std::ranges::lower_bound(plot.residuals, pointed - reach, {}, &ResidualSample::time);
         sample != plot.residuals.end() && sample->time <= pointed + reach; ++sample) {
        const double y = area.center().y() - sample->residual / rangeMetres() * area.height() / 2;
        const double distance = std::hypot(XAtTime(plot, sample->time, area) - at.x(), y - at.y());
        if (distance < smallest && IsDrawnSample(*sample) &&
            m_model.showsCurveOf(ToQString(plot.SatelliteOf(*sample)))) {
            nearest = &*sample;
            smallest = distance;
        }
    }
    if (!nearest)
        return {};

    const QString satellite = ToQString(plot.SatelliteOf(*nearest));
    const QString time = GpsToUtcDateTime(nearest->time).toString("yyyy-MM-dd HH:mm:ss.zzz");
    const QString residual = FormatNumberText(nearest->residual, 5);
    if (nearest->reference == 0)
        return QString("%1  内核残差\n%2 UTC\n残差 %3 m\n参考星、频段、阶段和标准差未提供")
            .arg(satellite, time, residual);
    return QString("%1 − %2  频段 %3\n%4 UTC\n残差 %5 m，σ %6 m")
        .arg(satellite, ToQString(plot.ReferenceOf(*nearest)), QString::number(nearest->band), time,
             residual, FormatNumberText(nearest->sigma, 5));
}

void GnssResidualChart::mousePressEvent(QMouseEvent* event)
{
    if (!m_model.plot().loaded || !plotArea().contains(event->position()))
        return;
    if (event->button() == Qt::LeftButton) {
        m_dragStart = TimeAtX(m_model.plot(), event->position().x(), plotArea());
        m_model.setRange(*m_dragStart, *m_dragStart);
    } else if (event->button() == Qt::RightButton) {
        m_dragStart.reset(); // the menu swallows the release
        emit menuRequested(event->globalPosition().toPoint());
    }
}

void GnssResidualChart::mouseMoveEvent(QMouseEvent* event)
{
    const double time = TimeAtX(m_model.plot(), event->position().x(), plotArea());
    if (m_dragStart) {
        m_model.setRange(std::min(*m_dragStart, time), std::max(*m_dragStart, time));
    } else {
        showSample(event->position(), event->globalPosition().toPoint());
    }
}

bool GnssResidualChart::showSample(const QPointF& at, const QPoint& globalPosition)
{
    constexpr int HourMs = 3600 * 1000; // it stays while the pointer rests
    const QString text = plotArea().contains(at) ? sampleText(at) : QString();
    if (!text.isEmpty())
        QToolTip::showText(globalPosition, text, this, {}, HourMs);
    return !text.isEmpty();
}

// Qt would put the widget's own tool tip in the place of the sample's when the pointer rests.
bool GnssResidualChart::event(QEvent* event)
{
    if (event->type() == QEvent::ToolTip) {
        const auto* help = static_cast<QHelpEvent*>(event);
        if (showSample(help->pos(), help->globalPos()))
            return true;
    }
    return QWidget::event(event);
}

void GnssResidualChart::mouseReleaseEvent(QMouseEvent*)
{
    m_dragStart.reset();
}

void GnssResidualChart::wheelEvent(QWheelEvent* event)
{
    if (const int delta = event->angleDelta().y(); delta != 0 && m_model.plot().loaded)
        m_model.setZoom(m_model.zoom() * (delta > 0 ? 0.75 : 1 / 0.75));
    event->accept();
}

} // namespace DuVazuVa
