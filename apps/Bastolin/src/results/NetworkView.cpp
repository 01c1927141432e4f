#include "results/NetworkView.h"

#include "results/NetworkItems.h"
#include "tables/GnssTexts.h"

#include <QWheelEvent>

#include <cmath>

namespace DuVazuVa {
namespace {

constexpr double ZoomStep = 1.15;
constexpr double SmallestScale = 0.03;
constexpr double LargestScale = 100;
constexpr double GridPixels = 100;

/// The first of 1, 2, 5, 10, 20… times a power of ten that is no smaller.
double RoundStep(double least)
{
    const double power = std::pow(10, std::floor(std::log10(least)));
    for (const double factor : {1, 2, 5})
        if (factor * power >= least)
            return factor * power;
    return 10 * power;
}

void ForEachMultiple(double step, double low, double high, const auto& visit)
{
    for (auto k = std::int64_t(std::ceil(low / step)); double(k) * step <= high; ++k)
        visit(double(k) * step);
}

} // namespace

NetworkView::NetworkView(QGraphicsScene* scene) : QGraphicsView(scene)
{
    setObjectName("gnssNetworkView");
    setRenderHint(QPainter::Antialiasing);
    setDragMode(ScrollHandDrag);
    setTransformationAnchor(AnchorUnderMouse);
    setBackgroundBrush(QColor(0x13151f));
    setViewportUpdateMode(FullViewportUpdate);
    setContextMenuPolicy(Qt::CustomContextMenu);
}

void NetworkView::setFrame(const NetworkFrame& frame, const QString& emptyText, const QString& note)
{
    m_note = note;
    m_frame = frame;
    m_emptyText = emptyText;
    viewport()->update();
}

// Not `fitInView`, which counts without the room of scroll bars that are about to go.
void NetworkView::fit()
{
    m_zoomed = false;
    const QSizeF room = (maximumViewportSize() - QSize(4, 4)).expandedTo(QSize(1, 1));
    const QRectF whole = sceneRect();
    if (whole.isEmpty())
        return;
    const double factor = std::min(room.width() / whole.width(), room.height() / whole.height());
    setTransform(QTransform::fromScale(factor, factor));
    centerOn(whole.center());
    arrangeItems();
}

double NetworkView::viewScale() const
{
    return std::max(1e-6, std::abs(transform().m11()));
}

void NetworkView::reveal(const QRectF& part)
{
    constexpr int RoomPixels = 40; // for marker and name
    const QRect inner =
        viewport()->rect().adjusted(RoomPixels, RoomPixels, -RoomPixels, -RoomPixels);
    const QRectF shown = mapToScene(inner).boundingRect();
    if (!m_zoomed || inner.isEmpty() || shown.contains(part))
        return;
    const double factor =
        std::min({1.0, shown.width() / part.width(), shown.height() / part.height()});
    scale(factor, factor);
    centerOn(part.center());
    arrangeItems();
}

void NetworkView::arrangeItems()
{
    const double pixelsPerUnit = viewScale();
    std::vector<NetworkPointItem*> stations;
    for (QGraphicsItem* item : scene()->items())
        if (auto* baseline = dynamic_cast<BaselineItem*>(item))
            baseline->setViewScale(pixelsPerUnit);
        else if (auto* station = dynamic_cast<NetworkPointItem*>(item))
            stations.push_back(station);
    ArrangeStations(stations, pixelsPerUnit);
}

void NetworkView::wheelEvent(QWheelEvent* event)
{
    event->accept();
    const int turn = event->angleDelta().y();
    const double factor = turn > 0 ? ZoomStep : 1 / ZoomStep;
    if (const double next = factor * viewScale();
        turn == 0 || next <= SmallestScale || next >= LargestScale)
        return;
    m_zoomed = true;
    scale(factor, factor);
    arrangeItems();
}

void NetworkView::resizeEvent(QResizeEvent* event)
{
    QGraphicsView::resizeEvent(event);
    if (!m_zoomed)
        fit();
}

void NetworkView::drawBackground(QPainter* painter, const QRectF& rect)
{
    QGraphicsView::drawBackground(painter, rect);
    painter->save();
    painter->resetTransform();
    painter->setRenderHint(QPainter::Antialiasing, false);
    QFont small = font();
    small.setPixelSize(11);
    painter->setFont(small);
    drawGrid(*painter);

    painter->setFont(font());
    painter->setPen(QColor(0xc4cfdf));
    painter->drawText(viewport()->rect(), Qt::AlignCenter | Qt::TextWordWrap, m_emptyText);
    painter->setPen(QColor(0xe8b339));
    painter->drawText(viewport()->rect().adjusted(0, 6, 0, 0),
                      Qt::AlignHCenter | Qt::AlignTop | Qt::TextWordWrap, m_note);
    painter->restore();
}

void NetworkView::drawGrid(QPainter& painter) const
{
    const bool labelled = m_frame.metresPerUnit > 0;
    const double unit = labelled ? m_frame.metresPerUnit : 1;
    const double metresPerPixel = unit / viewScale();
    const double step = RoundStep(GridPixels * metresPerPixel);
    const int decimals = std::clamp(-int(std::floor(std::log10(step))), 0, 8);
    const QPointF corner = mapToScene(0, 0);
    const double west = m_frame.originEast + corner.x() * unit;
    const double north = m_frame.originNorth - corner.y() * unit;
    const int width = viewport()->width();
    const int height = viewport()->height();

    const auto draw = [&](const QLine& line, double value, const QPoint& labelAt, bool hasRoom) {
        painter.setPen(QColor(0x232630));
        painter.drawLine(line);
        if (labelled && hasRoom) {
            painter.setPen(QColor(0x8b909c));
            painter.drawText(QRect(labelAt, QSize(120, 16)), Qt::AlignLeft | Qt::AlignVCenter,
                             FormatNumberText(value, decimals));
        }
    };
    ForEachMultiple(step, west, west + width * metresPerPixel, [&](double value) {
        const int x = qRound((value - west) / metresPerPixel);
        const int labelWidth =
            painter.fontMetrics().horizontalAdvance(FormatNumberText(value, decimals));
        draw({x, 0, x, height}, value, {x + 3, height - 18}, x + 3 + labelWidth <= width);
    });
    ForEachMultiple(step, north - height * metresPerPixel, north, [&](double value) {
        const int y = qRound((north - value) / metresPerPixel);
        draw({0, y, width, y}, value, {3, y + 2}, y + 18 < height - 18);
    });
}

} // namespace DuVazuVa
