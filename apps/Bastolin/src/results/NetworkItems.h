#pragma once

#include "results/NetworkPicture.h"

#include <QGraphicsItem>

namespace DuVazuVa {

/// Keys of `QGraphicsItem::data`.
enum NetworkItemData { ItemKey, ItemIsBaseline, ItemKind, ItemEpochCount, ItemLevelCount };

/// A baseline or a task. It can be hit within six pixels at any zoom.
class BaselineItem : public QGraphicsLineItem {
public:
    explicit BaselineItem(const NetworkPicture::Line& line);

    void setLook(const NetworkPicture::Line& line);
    /// Pixels per scene unit.
    void setViewScale(double scale);

    QRectF boundingRect() const override;
    QPainterPath shape() const override;
    void paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*) override;

protected:
    QVariant itemChange(GraphicsItemChange change, const QVariant& value) override;

private:
    double m_viewScale = 1;
    mutable QPainterPath m_shape; // empty until it is asked for
};

/// A station with its name, of the same size at any zoom.
class NetworkPointItem : public QGraphicsEllipseItem {
public:
    explicit NetworkPointItem(const NetworkPicture::Station& station);

    QRectF boundingRect() const override;
    void paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*) override;

protected:
    QVariant itemChange(GraphicsItemChange change, const QVariant& value) override;

private:
    void showSelected(bool selected);

    QGraphicsSimpleTextItem* m_label;
};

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
