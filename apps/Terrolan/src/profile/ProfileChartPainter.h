#pragma once

#include "profile/ProfilePoints.h"

#include <QPainter>

namespace Terrolan {

/// The strip's number from 1, or that the point has none.
QString StripLabel(int stripIndex);

/// Draws what a profile chart has around and above its points, for the time of one repaint.
class ProfileChartPainter {
public:
    /// Fills the background.
    ProfileChartPainter(QWidget& chart, const QRectF& plot);

    void drawTitle(const QString& title);
    void drawPrompt(const QString& prompt);
    void drawPoints(const QImage& picture);
    /// Below the plot, in the room that `drawAxisCaptions` has left. With a highlighted strip, only
    /// that one is listed.
    void drawStripLegend(const ProfilePoints::Strips& strips, int highlightedStrip);
    void drawHoverRing(QPointF point, double radius);
    void drawMeasuringPoint(QPointF point);
    /// The line, its second point and the label.
    void drawMeasurement(QPointF first, QPointF second, const QString& label);
    void drawAxisCaptions(const ProfileSpan& heights);

private:
    void drawText(const QRectF& box, int flags, const QColor& color, const QString& text);

    QPainter m_painter;
    QRectF m_whole;
    QRectF m_plot;
    double m_titleLeft = 0;
    double m_legendLeft;
};

} // namespace Terrolan
