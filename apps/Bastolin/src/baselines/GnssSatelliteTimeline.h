#pragma once

#include "baselines/GnssResidualModel.h"

#include <QAbstractScrollArea>

#include <optional>

namespace DuVazuVa {

/// One row for each satellite: whether it is used, when both stations saw it on which band, and
/// what has been excluded. A click selects the satellite, and a drag a time range.
class GnssSatelliteTimeline : public QAbstractScrollArea {
    Q_OBJECT
public:
    explicit GnssSatelliteTimeline(GnssResidualModel& model);

    /// The part of a row that the time axis spans, in the viewport.
    QRectF rowArea(int row) const;
    /// The tool tip for that satellite at that time.
    QString satelliteText(const QString& name, double gps) const;

signals:
    void toggleRequested(const QString& satellite);
    void menuRequested(const QPoint& globalPosition);

protected:
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent*) override;

private:
    int rowsHeight() const;
    QString satelliteAt(const QPointF& position) const;
    void updateScrollRange();
    void scrollToSelected();
    void drawRow(QPainter& painter, const QString& name, const QRectF& area) const;
    void drawArcs(QPainter& painter, const QString& name, const QRectF& area) const;
    void drawExclusions(QPainter& painter, const QString& name, const QRectF& area) const;
    void drawHeader(QPainter& painter) const;
    QString emptyText() const;

    GnssResidualModel& m_model;
    std::optional<double> m_dragStart;
};

} // namespace DuVazuVa
