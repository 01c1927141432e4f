#include "results/NetworkItems.h"

#include <QPainter>
#include <QStyleOptionGraphicsItem>

#include <unordered_map>

namespace DuVazuVa {

using namespace JqDomain::Gnss;

namespace {

constexpr double HitWidthPixels = 12;
constexpr double SmallestMarker = 2.5; // radii in pixels
constexpr double LargestMarker = 6;
constexpr double MarkerShare = 0.12; // of the distance between two stations
constexpr QRgb Highlight = 0xffdf35;
constexpr QRgb HighlightEdge = 0x252525;
constexpr std::size_t FewVertices = 512;

QPen CosmeticPen(const QColor& color, double width, Qt::PenStyle style = Qt::SolidLine)
{
    QPen pen(color, width, style);
    pen.setCosmetic(true);
    return pen;
}

/// Draws twice: dark and wide, then yellow inside it.
void DrawHighlighted(QPainter* painter, const auto& draw)
{
    for (QPen pen : {CosmeticPen(HighlightEdge, 5), CosmeticPen(Highlight, 3)}) {
        pen.setCapStyle(Qt::RoundCap);
        painter->setPen(pen);
        draw();
    }
}

struct Vertex {
    QPointF point;
    int status = 0;
    bool afterGap = false;
};

/// A pause of more than three of the shortest intervals is a gap.
std::vector<Vertex> MakeVertices(const std::vector<TrajectoryEpoch>& epochs,
                                 const NetworkFrame& frame)
{
    double shortest = std::numeric_limits<double>::infinity();
    for (std::size_t i = 1; i < epochs.size(); ++i)
        if (const double step = epochs[i].time - epochs[i - 1].time; step > 0)
            shortest = std::min(shortest, step);
    std::vector<Vertex> vertices;
    vertices.reserve(epochs.size());
    for (std::size_t i = 0; i < epochs.size(); ++i)
        vertices.push_back({frame.toScene(epochs[i].x, epochs[i].y), epochs[i].status,
                            i > 0 && epochs[i].time - epochs[i - 1].time > 3 * shortest});
    return vertices;
}

/// Keeps both sides of every gap and of every change of status.
std::vector<Vertex> Thinned(const std::vector<Vertex>& all, double tolerance)
{
    std::vector<Vertex> kept{all.front()};
    for (std::size_t i = 1; i + 1 < all.size(); ++i) {
        const Vertex& vertex = all[i];
        const QPointF step = vertex.point - kept.back().point;
        if (vertex.status != all[i - 1].status || vertex.status != all[i + 1].status ||
            vertex.afterGap || all[i + 1].afterGap ||
            QPointF::dotProduct(step, step) >= tolerance * tolerance)
            kept.push_back(vertex);
    }
    kept.push_back(all.back());
    return kept;
}

PpkTrajectoryItem::Level MakeLevel(const std::vector<Vertex>& vertices, double tolerance)
{
    PpkTrajectoryItem::Level level{tolerance, {}};
    for (std::size_t i = 1; i < vertices.size(); ++i)
        if (const Vertex& to = vertices[i]; !to.afterGap)
            level.lines[to.status == 1 || to.status == 2 ? to.status - 1 : 2].append(
                QLineF(vertices[i - 1].point, to.point));
    return level;
}

} // namespace

BaselineItem::BaselineItem(const NetworkPicture::Line& line)
    : QGraphicsLineItem(line.line), m_id(line.id)
{
    setFlag(ItemIsSelectable);
    setLook(line);
}

void BaselineItem::setLook(const NetworkPicture::Line& line)
{
    m_alert = line.alert;
    const double width = m_alert ? 2 : 1;
    const Qt::PenStyle style = line.dashed ? Qt::DashLine : Qt::SolidLine;
    static QPen shared; // neighbours mostly look alike, and making a pen takes long
    if (shared.color() != line.color || shared.widthF() != width || shared.style() != style)
        shared = CosmeticPen(line.color, width, style);
    setPen(shared);
    setZValue(isSelected() ? 1 : m_alert ? 0.5 : 0);
    if (toolTip() != line.toolTip)
        setToolTip(line.toolTip);
}

void BaselineItem::setViewScale(double scale)
{
    if (scale == m_viewScale)
        return;
    prepareGeometryChange();
    m_viewScale = scale;
    m_shape.clear();
}

QRectF BaselineItem::boundingRect() const
{
    const double margin = HitWidthPixels / 2 / m_viewScale;
    return QRectF(line().p1(), line().p2()).normalized().adjusted(-margin, -margin, margin, margin);
}

QPainterPath BaselineItem::shape() const
{
    if (m_shape.isEmpty()) {
        QPainterPath path(line().p1());
        path.lineTo(line().p2());
        QPainterPathStroker stroker;
        stroker.setWidth(HitWidthPixels / m_viewScale);
        stroker.setCapStyle(Qt::FlatCap);
        m_shape = stroker.createStroke(path);
    }
    return m_shape;
}

void BaselineItem::paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget* widget)
{
    if (isSelected())
        DrawHighlighted(painter, [&] { painter->drawLine(line()); });
    else
        QGraphicsLineItem::paint(painter, option, widget);
}

QVariant BaselineItem::itemChange(GraphicsItemChange change, const QVariant& value)
{
    if (change == ItemSelectedHasChanged)
        setZValue(value.toBool() ? 1 : m_alert ? 0.5 : 0);
    return QGraphicsLineItem::itemChange(change, value);
}

NetworkPointItem::NetworkPointItem(const NetworkPicture::Station& station) : m_name(station.name)
{
    setFlags(ItemIsSelectable | ItemIgnoresTransformations);
    setPos(station.position);
    setBrush(station.color);
    setToolTip(station.name);
    setZValue(2);
    setMarkerRadius(LargestMarker);
}

void NetworkPointItem::setMarkerRadius(double radius)
{
    if (rect().width() == 2 * radius)
        return;
    setRect(-radius, -radius, 2 * radius, 2 * radius);
    setPen(QPen(Qt::white, radius / 3));
    updateLabel();
}

QSizeF NetworkPointItem::labelSize()
{
    if (!m_label) {
        m_label = new QGraphicsSimpleTextItem(m_name, this);
        m_label->setZValue(3);
        updateLabel();
    }
    return m_label->boundingRect().size();
}

double NetworkPointItem::labelOffset() const
{
    return isSelected() ? 16 : rect().width() / 2 + 3;
}

void NetworkPointItem::setLabelled(bool labelled)
{
    m_labelled = labelled;
    if (m_label)
        m_label->setVisible(labelled || isSelected());
}

QRectF NetworkPointItem::boundingRect() const
{
    return {-14, -14, 28, 28};
}

void NetworkPointItem::paint(QPainter* painter, const QStyleOptionGraphicsItem* option,
                             QWidget* widget)
{
    if (!isSelected())
        return QGraphicsEllipseItem::paint(painter, option, widget);
    painter->setBrush(Qt::NoBrush);
    DrawHighlighted(painter, [&] { painter->drawEllipse(QPointF(), 10, 10); });
    painter->setPen(pen());
    painter->setBrush(brush());
    painter->drawEllipse(QPointF(), 7, 7);
}

QVariant NetworkPointItem::itemChange(GraphicsItemChange change, const QVariant& value)
{
    if (change == ItemSelectedHasChanged) {
        setZValue(isSelected() ? 10 : 2);
        if (isSelected())
            labelSize(); // makes the label
        updateLabel();
    }
    return QGraphicsEllipseItem::itemChange(change, value);
}

void NetworkPointItem::updateLabel()
{
    if (!m_label)
        return;
    const bool selected = isSelected();
    if (QFont font = m_label->font(); font.bold() != selected) {
        font.setBold(selected);
        m_label->setFont(font);
    }
    m_label->setBrush(QColor(selected ? Highlight : 0xc4cfdf));
    m_label->setPen(selected ? QPen(QColor(HighlightEdge), 0.4) : QPen(Qt::NoPen));
    m_label->setPos(labelOffset(), -m_label->boundingRect().height() / 2);
    m_label->setVisible(selected || m_labelled);
}

double EastEndOfNames(const std::vector<NetworkPointItem*>& stations)
{
    const double widestCharacter = QFontMetricsF(QFont()).height();
    double east = -std::numeric_limits<double>::infinity();
    for (NetworkPointItem* station : stations) {
        const double start = station->x() + station->labelOffset();
        if (start + widestCharacter * double(station->name().size()) > east)
            east = std::max(east, start + station->labelSize().width());
    }
    return east;
}

void ArrangeStations(const std::vector<NetworkPointItem*>& stations, double pixelsPerUnit)
{
    if (stations.empty())
        return;
    QPolygonF positions;
    for (const NetworkPointItem* station : stations)
        positions << station->pos() * pixelsPerUnit;
    const QSizeF span = positions.boundingRect().size();
    const double spacing = std::sqrt(span.width() * span.height() / double(stations.size()));
    const double radius = stations.size() == 1
                              ? LargestMarker
                              : std::clamp(spacing * MarkerShare, SmallestMarker, LargestMarker);

    // Rows as high as a name, so that a name has to be compared with three of them only.
    const double rowHeight = std::max(1.0, stations.front()->labelSize().height());
    std::unordered_map<int, std::vector<QRectF>> taken;
    const auto take = [&](const QRectF& place) {
        taken[int(std::floor(place.center().y() / rowHeight))].push_back(place);
    };
    for (const QPointF& position : positions)
        take(QRectF(position, QSizeF()).adjusted(-radius, -radius, radius, radius));
    const auto isFree = [&](const QRectF& place) {
        const int row = int(std::floor(place.center().y() / rowHeight));
        for (int near = row - 1; near <= row + 1; ++near)
            if (std::ranges::any_of(taken[near],
                                    [&](const QRectF& other) { return other.intersects(place); }))
                return false;
        return true;
    };
    // A part of every name's place: where it is taken, the name needn't be measured.
    const QSizeF core(1, rowHeight / 2);
    const auto arrange = [&](bool selected) {
        for (std::size_t i = 0; i < stations.size(); ++i) {
            NetworkPointItem* station = stations[i];
            if (station->isSelected() != selected)
                continue;
            station->setMarkerRadius(radius);
            const auto placeOf = [&](const QSizeF& size) {
                const QPointF corner(station->labelOffset(), -size.height() / 2);
                return QRectF(positions[qsizetype(i)] + corner, size);
            };
            const bool labelled =
                selected || (isFree(placeOf(core)) && isFree(placeOf(station->labelSize())));
            station->setLabelled(labelled);
            if (labelled)
                take(placeOf(station->labelSize()));
        }
    };
    arrange(true);
    arrange(false);
}

PpkTrajectoryItem::PpkTrajectoryItem(const PpkTrajectory& trajectory, const NetworkFrame& frame)
{
    const std::vector<Vertex> all = MakeVertices(trajectory.epochs, frame);
    QPolygonF points;
    for (const Vertex& vertex : all)
        points << vertex.point;
    m_bounds = points.boundingRect().adjusted(-1, -1, 1, 1);

    m_levels.push_back(MakeLevel(all, 0));
    std::size_t count = all.size();
    for (double tolerance = 0.01; count > FewVertices && tolerance < 1024; tolerance *= 2) {
        const std::vector<Vertex> kept = Thinned(all, tolerance);
        m_levels.push_back(MakeLevel(kept, tolerance));
        count = kept.size();
    }

    setData(ItemKind, "ppkTrajectory");
    setData(ItemEpochCount, qulonglong(all.size()));
    setData(ItemLevelCount, qulonglong(m_levels.size()));
    setToolTip(
        ToQString(trajectory.roverFileName) +
        QString("：%1 个轨迹历元\n绿色：固定解；橙色：浮点解；灰色：其他状态").arg(all.size()));
}

void PpkTrajectoryItem::paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*)
{
    const double pixelsPerUnit =
        QStyleOptionGraphicsItem::levelOfDetailFromTransform(painter->worldTransform());
    const Level* shown = &m_levels.front();
    for (const Level& level : m_levels)
        if (level.tolerance * pixelsPerUnit <= 0.5)
            shown = &level;
    for (int status = 0; const QRgb color : {0x21875c, 0xd89521, 0x82909c}) {
        painter->setPen(CosmeticPen(color, 1.5));
        painter->drawLines(shown->lines[status++]);
    }
}

} // namespace DuVazuVa
