#include "profile/ProfileChartPainter.h"

#include "profile/FlightStripPalette.h"

#include <QWidget>

#include <algorithm>

namespace Terrolan {

namespace {

constexpr int LeftAligned = Qt::AlignLeft | Qt::AlignVCenter;
constexpr int Wrapped = int(Qt::AlignCenter) | Qt::TextWordWrap;

const QPen& MeasuringPen()
{
    static const QPen pen(QColor(255, 245, 120), 2);
    return pen;
}

} // namespace

QString StripLabel(int stripIndex)
{
    return stripIndex < 0 ? QString("未归属") : QString::number(stripIndex + 1);
}

ProfileChartPainter::ProfileChartPainter(QWidget& chart, const QRectF& plot)
    : m_painter(&chart), m_whole(chart.rect()), m_plot(plot), m_legendLeft(plot.left())
{
    m_painter.fillRect(m_whole, QColor(15, 19, 24));
    m_painter.setRenderHint(QPainter::Antialiasing);
}

void ProfileChartPainter::drawText(const QRectF& box, int flags, const QColor& color,
                                   const QString& text)
{
    m_painter.setPen(color);
    m_painter.drawText(box, flags | Qt::TextDontClip, text);
}

void ProfileChartPainter::drawTitle(const QString& title)
{
    drawText({0, 4, m_whole.width(), 22}, Qt::AlignCenter, {215, 222, 230}, title);
    m_titleLeft = (m_whole.width() - m_painter.fontMetrics().horizontalAdvance(title)) / 2;
}

void ProfileChartPainter::drawPrompt(const QString& prompt)
{
    drawText(m_plot, Qt::AlignCenter, {150, 160, 170}, prompt);
}

void ProfileChartPainter::drawPoints(const QImage& picture)
{
    m_painter.drawImage(m_plot.topLeft(), picture);
}

void ProfileChartPainter::drawStripLegend(const ProfilePoints::Strips& strips, int highlightedStrip)
{
    const QRectF band(m_legendLeft, m_plot.bottom() + 27, m_plot.right() - m_legendLeft, 18);
    const auto cell = [&](double left, double width) {
        return QRectF(left, band.top(), width, band.height());
    };
    const QColor textColor(225, 230, 236);
    drawText(cell(band.left(), 38), LeftAligned, {205, 212, 220}, "航带");

    double x = band.left() + 40;
    int hidden = 0;
    for (const auto& [strip, members] : strips) {
        if (highlightedStrip >= 0 && strip != highlightedStrip)
            continue;
        const QString text = StripLabel(strip);
        const double width = m_painter.fontMetrics().horizontalAdvance(text);
        const double next = x + width + 22;
        if (next > band.right() - 35) {
            ++hidden;
            continue;
        }
        m_painter.setPen(Qt::NoPen);
        m_painter.setBrush(QColor(ToRgb(StripColor(strip))));
        m_painter.drawEllipse(QPointF(x + 5, band.center().y()), 4.5, 4.5);
        drawText(cell(x + 13, width + 9), LeftAligned, textColor, text);
        x = next;
    }
    if (hidden > 0)
        drawText(cell(band.right() - 34, 30), Qt::AlignCenter, textColor,
                 QString("+%1").arg(hidden));
}

void ProfileChartPainter::drawHoverRing(QPointF point, double radius)
{
    m_painter.setPen(QPen(Qt::white, 1.5));
    m_painter.setBrush(Qt::NoBrush);
    m_painter.drawEllipse(point, radius, radius);
}

void ProfileChartPainter::drawMeasuringPoint(QPointF point)
{
    m_painter.setClipRect(m_plot); // a zoom can take it far outside
    m_painter.setPen(MeasuringPen());
    m_painter.setBrush(QColor(255, 220, 0));
    m_painter.drawEllipse(point, 5, 5);
    m_painter.setClipping(false);
}

void ProfileChartPainter::drawMeasurement(QPointF first, QPointF second, const QString& label)
{
    m_painter.setClipRect(m_plot);
    m_painter.setPen(MeasuringPen());
    m_painter.drawLine(first, second);
    drawMeasuringPoint(second);

    const double room = std::max(m_plot.width() - 8, 120.0);
    const QRectF text = m_painter.boundingRect(QRectF(0, 0, room - 12, 80), Wrapped, label);
    const QSizeF size(std::min(std::ceil(text.width()) + 12, room), text.height() + 8);
    const auto limited = [](double value, double low, double high) {
        return std::clamp(value, low, std::max(low, high));
    };
    const QPointF middle = (first + second) / 2;
    const QRectF box(
        QPointF(limited(middle.x() + 10, m_plot.left() + 4, m_plot.right() - size.width() - 4),
                limited(middle.y() - size.height() - 12, m_plot.top() + 4,
                        m_plot.bottom() - size.height() - 4)),
        size);
    m_painter.fillRect(box, QColor(20, 24, 29, 230));
    drawText(box.adjusted(6, 4, -6, -4), Wrapped, {255, 235, 80}, label);
}

void ProfileChartPainter::drawAxisCaptions(const ProfileSpan& heights)
{
    const QColor color(180, 190, 200);
    drawText({m_plot.left(), m_plot.bottom() + 8, m_plot.width(), 20}, Qt::AlignCenter, color,
             "剖面水平距离（米）");
    const QString range =
        QString("高程轴 %1～%2 m").arg(heights.min, 0, 'f', 3).arg(heights.max, 0, 'f', 3);
    const double width = m_painter.fontMetrics().horizontalAdvance(range);
    const bool fitsBesideTitle = m_plot.left() + width + 8 <= m_titleLeft;
    const double top = fitsBesideTitle ? m_plot.top() - 20 : m_plot.bottom() + 27;
    drawText({m_plot.left(), top, width, 18}, LeftAligned, color, range);
    if (!fitsBesideTitle)
        m_legendLeft += width + 16;
    m_painter.save();
    m_painter.translate(18, m_plot.center().y());
    m_painter.rotate(-90);
    drawText({-m_plot.height() / 2, -10, m_plot.height(), 20}, Qt::AlignCenter, color,
             "高程（米）");
    m_painter.restore();
}

} // namespace Terrolan
