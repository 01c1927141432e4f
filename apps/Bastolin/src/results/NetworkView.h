#pragma once

#include "results/NetworkPicture.h"

#include <QGraphicsView>

namespace DuVazuVa {

/// Shows a scene over a grid of target coordinates; the wheel zooms and the hand drags. Until the
/// user zooms, the whole scene stays in view when the size changes.
class NetworkView : public QGraphicsView {
public:
    explicit NetworkView(QGraphicsScene* scene);

    /// `emptyText` is written in the middle.
    void setFrame(const NetworkFrame& frame, const QString& emptyText);
    const QString& emptyText() const { return m_emptyText; }
    /// Shows the scene's rectangle.
    void fit();

protected:
    void wheelEvent(QWheelEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void drawBackground(QPainter* painter, const QRectF& rect) override;

private:
    double viewScale() const;
    void updateBaselineWidths();
    void drawGrid(QPainter& painter) const;

    NetworkFrame m_frame;
    QString m_emptyText;
    bool m_zoomed = false;
};

} // namespace DuVazuVa
