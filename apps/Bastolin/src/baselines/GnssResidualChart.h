#pragma once

#include "baselines/GnssResidualModel.h"

#include <QPixmap>
#include <QWidget>

#include <optional>

namespace DuVazuVa {

/// The residual curves over the baseline's whole period. Dragging selects a time range, and the
/// wheel scales the height. The curves are kept as a picture, so a drag costs the same whatever
/// the number of samples.
class GnssResidualChart : public QWidget {
    Q_OBJECT
public:
    explicit GnssResidualChart(GnssResidualModel& model);

    QRectF plotArea() const;
    /// Of the shown sample nearest to that place; empty when none is near in time.
    QString sampleText(const QPointF& at) const;

signals:
    void menuRequested(const QPoint& globalPosition);

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent*) override;
    void changeEvent(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent*) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    bool showSample(const QPointF& at, const QPoint& globalPosition);
    double rangeMetres() const { return 0.01 * m_model.zoom(); }
    void drawAxes(QPainter& painter) const;
    void drawTimeLabels(QPainter& painter) const;
    void renderCurves();
    QString emptyText() const;

    GnssResidualModel& m_model;
    QPixmap m_curves; // transparent, of the widget's size; null: to be drawn
    bool m_hasCurves = false;
    std::optional<double> m_dragStart;
};

} // namespace DuVazuVa
