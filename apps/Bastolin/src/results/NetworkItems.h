#pragma once

#include "results/NetworkPicture.h"

#include <QGraphicsItem>

namespace DuVazuVa {

/// Keys of `QGraphicsItem::data`.
enum NetworkItemData { ItemKind, ItemEpochCount, ItemLevelCount };

/// A baseline or a task. It can be hit within six pixels at any zoom.
class BaselineItem : public QGraphicsLineItem {
public:
    explicit BaselineItem(const NetworkPicture::Line& line);

    const QString& id() const { return m_id; }
    void setLook(const NetworkPicture::Line& line);
    /// Pixels per scene unit.
    void setViewScale(double scale);

    QRectF boundingRect() const override;
    QPainterPath shape() const override;
    void paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*) override;

protected:
    QVariant itemChange(GraphicsItemChange change, const QVariant& value) override;

private:
    QString m_id;
    double m_viewScale = 1;
    bool m_alert = false;
    mutable QPainterPath m_shape; // empty until it is asked for
};

/// A station with its name. Its size doesn't follow the zoom, but how close its neighbours are.
class NetworkPointItem : public QGraphicsEllipseItem {
public:
    explicit NetworkPointItem(const NetworkPicture::Station& station);

    const QString& name() const { return m_name; }
    /// In pixels. The label lies beside the marker; its size is that in the view.
    void setMarkerRadius(double radius);
    QSizeF labelSize();
    double labelOffset() const;
    /// A selected station always shows its name.
    void setLabelled(bool labelled);
    bool isLabelled() const { return m_label && m_label->isVisible(); }

    QRectF boundingRect() const override;
    void paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*) override;

protected:
    QVariant itemChange(GraphicsItemChange change, const QVariant& value) override;

private:
    void updateLabel();

    QString m_name;
    QGraphicsSimpleTextItem* m_label = nullptr; // in a large network most are never shown
    bool m_labelled = false;
};

/// How far the names reach to the east, shown or not. Most needn't be measured for that.
double EastEndOfNames(const std::vector<NetworkPointItem*>& stations);

/// Fits markers to the room between the stations, and leaves out the names that would lie on
/// another station or name. `pixelsPerUnit` is the view's scale.
void ArrangeStations(const std::vector<NetworkPointItem*>& stations, double pixelsPerUnit);

/// A rover's way, coloured by its solution status and broken where epochs are missing. A long one
/// is also kept thinned, and drawn no finer than half a pixel.
class PpkTrajectoryItem : public QGraphicsItem {
public:
    struct Level {
        double tolerance = 0;
        std::array<QList<QLineF>, 3> lines; // fixed, float, other
    };

    PpkTrajectoryItem(const JqDomain::Gnss::PpkTrajectory& trajectory, const NetworkFrame& frame);

    /// The finest first.
    const std::vector<Level>& levels() const { return m_levels; }

    QRectF boundingRect() const override { return m_bounds; }
    void paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*) override;

private:
    std::vector<Level> m_levels;
    QRectF m_bounds;
};

} // namespace DuVazuVa
