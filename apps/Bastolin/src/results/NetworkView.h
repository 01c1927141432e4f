#pragma once

#include "results/NetworkPicture.h"

#include <QGraphicsView>

namespace DuVazuVa {

/// Shows a scene over a grid of target coordinates; the wheel zooms and the hand drags. Until the
/// user zooms, the whole scene stays in view when the size changes.
class NetworkView : public QGraphicsView {
public:
    explicit NetworkView(QGraphicsScene* scene);

    /// `emptyText` is written in the middle, and `note` at the top.
    void setFrame(const NetworkFrame& frame, const QString& emptyText, const QString& note);
    const QString& emptyText() const { return m_emptyText; }
    const QString& note() const { return m_note; }
    /// Shows the scene's rectangle.
    void fit();
    /// By the user, since the last `fit`.
    bool isZoomed() const { return m_zoomed; }
    /// Moves the view, and zooms out if it must, unless all of this part of the scene is shown.
    void reveal(const QRectF& part);
    /// After a change of the scale or of the selection: what keeps its size on the screen.
    void arrangeItems();

protected:
    void wheelEvent(QWheelEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void drawBackground(QPainter* painter, const QRectF& rect) override;

private:
    double viewScale() const;
    void drawGrid(QPainter& painter) const;

    NetworkFrame m_frame;
    QString m_emptyText;
    QString m_note;
    bool m_zoomed = false;
};

} // namespace DuVazuVa
