#pragma once

#include "CoordinatePoint.h"
#include "layers/LayerId.h"

#include <QElapsedTimer>
#include <QObject>
#include <QPointF>

#include <functional>
#include <map>
#include <optional>

class QWidget;

namespace Terrolan {

class ViewArea;

/// What the mouse did in a view.
struct ViewEvent {
    enum Type { Press, Release, Move, Wheel, Leave };

    ViewKind view = ViewKind::Planar;
    Type type = Move;
    QPointF position; // logical pixels of the view, from its upper left corner
    QPoint globalPosition;
    Qt::MouseButton button = Qt::NoButton; // the one that was pressed or released
    Qt::MouseButtons buttons;              // all that are held
};

/// Whether the mouse is still so near to where a button was pressed that a release is a click.
bool IsWithinClick(QPointF press, QPointF now);

/// Tools are offered an event in this order, until one consumes it.
enum class ToolRule {
    GlobeDrawing = 3,
    BuildingPolygon = 4,
    Profile = 5,
    MergeBoundary = 7,
    ConstraintLines = 8,
};

/// Each function may be empty.
struct ViewTool {
    /// Gets the events of all views. True consumes one: the camera then doesn't see it.
    std::function<bool(const ViewEvent&)> handle;
    /// While true, a click picks no point.
    std::function<bool()> blocksPicking;
    /// While true, the point that a click would snap to is marked as the mouse moves.
    std::function<bool()> placesPoints;
};

struct PointCloudHit {
    double x = 0; // east
    double y = 0; // north
    double z = 0;
    LayerId layerId;
    QString layerName;
    double screenDistance = 0; // squared, in pixels
    double depth = 0;          // among equally near points the smaller one wins
};

/// Sees the views' input before their cameras do. It offers it to the tools; a plain click that
/// none of them wants picks a point and shows its coordinates.
class InputRouter : public QObject {
    Q_OBJECT

public:
    using Pick = std::function<std::optional<PointCloudHit>(ViewKind, QPointF)>;
    using Snap = std::function<std::optional<JqDomain::CoordinatePoint>(ViewKind, QPointF)>;

    InputRouter(QWidget& window, ViewArea& views);

    void addTool(ToolRule rule, ViewTool tool) { m_tools[rule] = std::move(tool); }
    /// Whether any tool blocks picking.
    bool isToolActive() const;
    bool isToolActive(ToolRule rule) const;

    /// Without them nothing is ever found.
    void installPicking(Pick pick, Snap snap);
    std::optional<PointCloudHit> pickPointCloudAt(ViewKind view, QPointF position) const;
    /// The cloud point that a tool should take for this position, while snapping is on.
    std::optional<JqDomain::CoordinatePoint> queryPointCloudFocusDetail(ViewKind view,
                                                                        QPointF position) const;

    void showPickedPointMarker(ViewKind view, const PointCloudHit& hit);
    /// Takes the pick marker and its tool tip away.
    void clearPointCloudHover();
    /// The marked point's layer; empty without a marker.
    const LayerId& pickedLayerId() const { return m_pickedLayerId; }

    /// From now on input goes straight to the views.
    void stop() { m_stopped = true; }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct Press {
        ViewKind view;
        QPointF position;
    };

    bool route(const ViewEvent& event);
    bool offer(const ViewEvent& event, ToolRule first, ToolRule last);
    bool isPlacingPoints() const;
    void followHover(const ViewEvent& event);
    void noteInteraction(const ViewEvent& event);
    void handleViewPickEvent(const ViewEvent& event);
    void showPointAt(const ViewEvent& event);

    QWidget& m_window;
    ViewArea& m_views;
    std::map<ToolRule, ViewTool> m_tools;
    Pick m_pick;
    Snap m_snap;
    std::optional<Press> m_press; // a left press that may still become a click
    LayerId m_pickedLayerId;
    QElapsedTimer m_sinceHoverQuery;
    bool m_stopped = false;
};

} // namespace Terrolan
