#include "baselines/GnssSatelliteTimeline.h"

#include "text/Utf8.h"

#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <QStyleOption>
#include <QToolTip>

namespace DuVazuVa {

using namespace JqDomain::Gnss;

namespace {

constexpr int HeaderHeight = 30;
constexpr int RowHeight = 26;
constexpr int BandSpacing = 5;
constexpr int CheckColumnWidth = 36;
constexpr int NameLeft = 44;
constexpr auto LeftCentered = Qt::AlignLeft | Qt::AlignVCenter;

/// An arc ends at its last epoch, which stands for most of an interval.
double ShownEnd(const ResidualArc& arc, const BaselineResidualPlot& plot)
{
    return arc.endGps + 0.7 * plot.interval;
}

} // namespace

GnssSatelliteTimeline::GnssSatelliteTimeline(GnssResidualModel& model) : m_model(model)
{
    setObjectName("gnssSatelliteTimeline");
    setMinimumHeight(HeaderHeight + 2 * RowHeight);
    setFrameShape(NoFrame);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    verticalScrollBar()->setSingleStep(RowHeight / 2);
    viewport()->setMouseTracking(true);
    connect(&model, &GnssResidualModel::changed, viewport(), qOverload<>(&QWidget::update));
    connect(&model, &GnssResidualModel::rowsChanged, this,
            &GnssSatelliteTimeline::updateScrollRange);
    connect(&model, &GnssResidualModel::satelliteSelected, this,
            &GnssSatelliteTimeline::scrollToSelected);
}

QRectF GnssSatelliteTimeline::rowArea(int row) const
{
    return QRectF(TimeAxisLeft, HeaderHeight + RowHeight * row - verticalScrollBar()->value(),
                  std::max(1, viewport()->width() - TimeAxisLeft - TimeAxisRight), RowHeight);
}

int GnssSatelliteTimeline::rowsHeight() const
{
    return std::max(1, viewport()->height() - HeaderHeight);
}

QString GnssSatelliteTimeline::satelliteAt(const QPointF& position) const
{
    if (position.y() < HeaderHeight)
        return {};
    return m_model.rows().value(int(position.y() - rowArea(0).top()) / RowHeight);
}

void GnssSatelliteTimeline::updateScrollRange()
{
    verticalScrollBar()->setPageStep(rowsHeight());
    verticalScrollBar()->setMaximum(
        std::max(0, int(m_model.rows().size()) * RowHeight - rowsHeight()));
}

void GnssSatelliteTimeline::scrollToSelected()
{
    const int top = int(m_model.rows().indexOf(m_model.selectedSatellite())) * RowHeight;
    QScrollBar* bar = verticalScrollBar();
    if (top >= 0)
        bar->setValue(std::min(top, std::max(bar->value(), top + RowHeight - rowsHeight())));
}

void GnssSatelliteTimeline::resizeEvent(QResizeEvent* event)
{
    QAbstractScrollArea::resizeEvent(event);
    updateScrollRange();
}

void GnssSatelliteTimeline::paintEvent(QPaintEvent*)
{
    QPainter painter(viewport());
    const QRect body = viewport()->rect().adjusted(0, HeaderHeight, 0, 0);
    painter.fillRect(body, palette().base());
    DrawTimeGrid(painter, QRectF(TimeAxisLeft, body.top(), rowArea(0).width(), body.height()),
                 palette());
    for (int row = 0; const QString& name : m_model.rows())
        if (const QRectF area = rowArea(row++); area.intersects(body))
            drawRow(painter, name, area);
    drawHeader(painter);
    if (m_model.rows().isEmpty()) {
        painter.setPen(palette().color(QPalette::PlaceholderText));
        painter.drawText(body, Qt::AlignCenter, emptyText());
    }
}

void GnssSatelliteTimeline::drawRow(QPainter& painter, const QString& name,
                                    const QRectF& area) const
{
    const bool selected = name == m_model.selectedSatellite();
    const int top = int(area.top());
    if (selected)
        painter.fillRect(0, top, viewport()->width(), RowHeight, palette().alternateBase());

    QStyleOptionButton box;
    box.initFrom(this);
    box.rect = QRect(12, top + (RowHeight - 16) / 2, 16, 16);
    box.state = m_model.isSatelliteUsed(name) ? QStyle::State_On : QStyle::State_Off;
    box.state.setFlag(QStyle::State_Enabled, m_model.isEditable());
    style()->drawPrimitive(QStyle::PE_IndicatorCheckBox, &box, &painter);
    painter.setPen(m_model.satellite(name).automaticExcluded
                       ? palette().color(QPalette::PlaceholderText)
                       : SatelliteColor(name, palette()));
    painter.drawText(QRect(NameLeft, top, 82, RowHeight), LeftCentered, name);

    painter.setClipRect(area);
    drawArcs(painter, name, area);
    drawExclusions(painter, name, area);
    if (selected && m_model.hasUsableRange())
        painter.fillRect(TimeBand(m_model.plot(), m_model.rangeStart(), m_model.rangeEnd(), area),
                         QColor(50, 125, 230, 45));
    painter.setClipping(false);
    painter.setPen(palette().color(QPalette::Mid));
    painter.drawLine(0, top + RowHeight - 1, viewport()->width(), top + RowHeight - 1);
}

void GnssSatelliteTimeline::drawArcs(QPainter& painter, const QString& name,
                                     const QRectF& area) const
{
    const BaselineResidualPlot& plot = m_model.plot();
    const bool used = m_model.isSatelliteUsed(name);
    for (const ResidualArc& arc : m_model.satellite(name).arcs) {
        const QColor color = !used                   ? palette().color(QPalette::Mid)
                             : arc.automaticExcluded ? palette().color(QPalette::PlaceholderText)
                                                     : BandColor(arc.frequency);
        painter.setPen(QPen(color, 2.2, arc.automaticExcluded ? Qt::DashLine : Qt::SolidLine));
        const QRectF band =
            TimeBand(plot, arc.startGps, std::min(ShownEnd(arc, plot), plot.endGps), area);
        const double y = area.top() + BandSpacing * arc.frequency;
        painter.drawLine(QLineF(band.left(), y, band.right(), y));
    }
}

void GnssSatelliteTimeline::drawExclusions(QPainter& painter, const QString& name,
                                           const QRectF& area) const
{
    const ObservationSelection* selection = m_model.findSelection(name);
    if (!selection)
        return;
    const QBrush hatch(QColor(0xcf, 0x55, 0x55, 170), Qt::BDiagPattern);
    if (!selection->enabled)
        painter.fillRect(area, hatch);
    else if (m_model.plot().loaded) // without a plot there is no time axis
        for (const auto& [start, end] : selection->excluded)
            painter.fillRect(TimeBand(m_model.plot(), start, end, area), hatch);
}

void GnssSatelliteTimeline::drawHeader(QPainter& painter) const
{
    const int width = viewport()->width();
    painter.fillRect(0, 0, width, HeaderHeight, palette().window());
    painter.setPen(palette().color(QPalette::Text));
    painter.drawText(QRect(5, 0, CheckColumnWidth, HeaderHeight), Qt::AlignCenter, "处理");
    painter.drawText(QRect(NameLeft, 0, 80, HeaderHeight), LeftCentered, "卫星");
    painter.drawText(QRect(TimeAxisLeft, 0, width - TimeAxisLeft, HeaderHeight), LeftCentered,
                     "双站共同观测时段（UTC）");
}

QString GnssSatelliteTimeline::emptyText() const
{
    if (m_model.isLoading())
        return "正在读取…";
    return m_model.plot().loaded ? "当前没有显示的卫星，可取消隐藏查看" : "暂无观测时段";
}

QString GnssSatelliteTimeline::satelliteText(const QString& name, double gps) const
{
    const ResidualSatellite& satellite = m_model.satellite(name);
    QString text = name;
    if (satellite.automaticExcluded)
        text += "\n自动剔除：" + ToQString(satellite.reason);
    for (const ResidualArc& arc : satellite.arcs)
        if (arc.startGps <= gps && gps <= ShownEnd(arc, m_model.plot()))
            text += QString("\n频段 %1  %2  %3")
                        .arg(QString::number(arc.frequency), ToQString(arc.signal),
                             arc.automaticExcluded ? ToQString(arc.reason) : "双站共同观测");
    return text;
}

void GnssSatelliteTimeline::mousePressEvent(QMouseEvent* event)
{
    const QString name = satelliteAt(event->position());
    if (name.isEmpty())
        return;
    m_model.selectSatellite(name);
    m_dragStart.reset();
    const double x = event->position().x();
    const bool left = event->button() == Qt::LeftButton;
    if (event->button() == Qt::RightButton) {
        emit menuRequested(event->globalPosition().toPoint());
    } else if (left && x < CheckColumnWidth) {
        emit toggleRequested(name);
    } else if (left && x >= TimeAxisLeft && m_model.plot().loaded) {
        m_dragStart = TimeAtX(m_model.plot(), x, rowArea(0));
        m_model.setRange(*m_dragStart, *m_dragStart);
    }
}

void GnssSatelliteTimeline::mouseMoveEvent(QMouseEvent* event)
{
    const double time = TimeAtX(m_model.plot(), event->position().x(), rowArea(0));
    if (m_dragStart)
        m_model.setRange(std::min(*m_dragStart, time), std::max(*m_dragStart, time));
    else if (const QString name = satelliteAt(event->position()); !name.isEmpty())
        QToolTip::showText(event->globalPosition().toPoint(), satelliteText(name, time),
                           viewport());
}

void GnssSatelliteTimeline::mouseReleaseEvent(QMouseEvent*)
{
    m_dragStart.reset();
}

} // namespace DuVazuVa
