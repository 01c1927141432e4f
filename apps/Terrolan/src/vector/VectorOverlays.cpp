#include "vector/VectorOverlays.h"

#include "globe/EarthScene.h"
#include "globe/GlobeController.h"
#include "planar/OsgPlanarWidget.h"
#include "projected/Projected3DWidget.h"
#include "projected/ProjectedConstraintLines.h"
#include "shell/WorkbenchContext.h"

#include <QHash>

namespace Terrolan {

namespace {

constexpr int TopKey = VectorOverlayOrder::TopKey;
constexpr int DrawingKey = 2 * TopKey;

QHash<LayerId, int> DrawOrderKeys(const QList<LayerTreeEntry>& topFirst)
{
    QHash<LayerId, int> keys;
    int next = TopKey;
    for (const LayerTreeEntry& entry : topFirst)
        if (entry.category == "vector")
            keys[entry.id] = next--;
    keys[LayerId()] = DrawingKey;
    return keys;
}

template <class Item>
void Append(std::vector<Item>& to, const std::vector<Item>& items)
{
    to.insert(to.end(), items.begin(), items.end());
}

bool IsGlobeRing(const Polyline& line)
{
    const osg::Vec3d gap = line.back() - line.front();
    return line.size() > 2 && std::max(std::abs(gap.x()), std::abs(gap.y())) <= 1e-6;
}

} // namespace

VectorOverlays::VectorOverlays(WorkbenchContext& context, GlobeController& globe)
    : m_context(context), m_globe(globe)
{
    LayerFamily order;
    order.reordered = [this](ViewKind view) {
        if (view == ViewKind::Planar)
            refresh(view);
    };
    context.layers.addFamily(std::move(order));

    connect(&context.views, &ViewArea::layoutChanged, this, [this] {
        if (std::exchange(m_profileMode, m_context.views.isProfileMode())) {
            refresh(ViewKind::Planar);
            refresh(ViewKind::Projected);
        }
    });
}

void VectorOverlays::setKml(ViewKind view, std::vector<KmlShapes> layers)
{
    m_kml[view] = std::move(layers);
    refresh(view);
}

void VectorOverlays::setDrawn(ViewKind view, DrawnShapes shapes)
{
    if (shapes == m_drawn[view])
        return;
    m_drawn[view] = std::move(shapes);
    refresh(view);
}

void VectorOverlays::refresh(ViewKind view)
{
    if (m_context.shutdown.isShuttingDown())
        return;
    if (view == ViewKind::Globe)
        return refreshGlobe();
    if (m_context.views.isProfileMode())
        return;

    ConstraintOverlayData data = composeMapOverlay(view);
    if (view == ViewKind::Planar) {
        auto& planar = m_context.views.view<OsgPlanarWidget>();
        PlanarVectorOverlay& overlay = planar.scene().vectors();
        data.cursor = overlay.constraintOverlay().cursor; // it is the pick marker too
        overlay.setConstraintOverlay(std::move(data));
        planar.update();
    } else {
        auto& projected = m_context.views.view<Projected3DWidget>();
        ProjectedConstraintLines& lines = projected.lines();
        lines.setConstraintLineColor(data.color);
        lines.setConstraintLinesVisible(true);
        lines.setConstraintLines(std::move(data.polylines), std::move(data.points),
                                 std::move(data.labels), std::move(data.drawingPath),
                                 data.selectedLine, data.selectedVertex);
        projected.update();
    }
}

ConstraintOverlayData VectorOverlays::composeMapOverlay(ViewKind view) const
{
    const auto keys = DrawOrderKeys(m_context.layers.entries(view));
    const DrawnShapes& drawn = m_drawn[view];
    ConstraintOverlayData data;
    data.color = {1, 0.08f, 0.08f, 1};
    data.drawingPath = drawn.preview;
    data.selectedLine = drawn.selectedLine;
    data.selectedVertex = drawn.selectedVertex;
    data.editSegment.active = drawn.dragging;

    VectorOverlayOrder& order = data.order;
    order.buildingOrder = keys.value(BuildingExtractionLayerId, TopKey);
    for (const DrawnShapes::Line& line : drawn.lines) {
        data.polylines.push_back(line.vertices);
        order.lineOrder.push_back(keys.value(line.layerId, TopKey));
    }
    for (const KmlShapes& layer : m_kml[view]) {
        Append(data.polylines, layer.lines);
        Append(data.polylines, layer.rings);
        Append(data.points, layer.points);
        Append(data.labels, layer.labels);
        const int key = keys.value(layer.layerId, TopKey);
        order.lineOrder.resize(data.polylines.size(), key);
        order.pointOrder.resize(data.points.size(), key);
        order.labelOrder.resize(data.labels.size(), key);
    }
    return data;
}

void VectorOverlays::refreshGlobe()
{
    GlobeOverlayData data;
    for (const KmlShapes& layer : m_kml[ViewKind::Globe]) {
        GlobeFeatures& features = layer.areAboveGround ? data.aboveGround : data.features;
        Append(features.polylines, layer.lines);
        Append(features.rings, layer.rings);
        Append(features.points, layer.points);
        Append(features.labels, layer.labels);
    }
    const DrawnShapes& drawn = m_drawn[ViewKind::Globe];
    for (const DrawnShapes::Line& line : drawn.lines)
        (IsGlobeRing(line.vertices) ? data.features.rings : data.features.polylines)
            .push_back(line.vertices);
    data.drawingPath = drawn.preview;
    m_globe.scene().setConstraintLines(std::move(data));
    m_context.views.window(ViewKind::Globe)->update();
}

void VectorOverlays::showSnapMarker(ViewKind view, const JqDomain::CoordinatePoint& point)
{
    hideSnapMarker();
    m_markedView = view;
    setCursor(view, {{point.x, point.y, point.z}, true});
}

void VectorOverlays::hideSnapMarker()
{
    if (const auto view = std::exchange(m_markedView, std::nullopt))
        setCursor(*view, {});
}

void VectorOverlays::setCursor(ViewKind view, const OverlayCursor& cursor)
{
    if (view == ViewKind::Globe)
        return m_globe.scene().setConstraintCursor(cursor.position, cursor.shown);
    auto& planar = m_context.views.view<OsgPlanarWidget>();
    planar.scene().vectors().setConstraintCursor(cursor.position, cursor.shown);
    planar.update();
    auto& projected = m_context.views.view<Projected3DWidget>();
    projected.lines().setConstraintCursor(cursor.position, cursor.shown);
    projected.update();
}

} // namespace Terrolan
