#include "pointcloud/PointCloudPickController.h"

#include "planar/OsgPlanarWidget.h"
#include "pointcloud/PointCloudController.h"
#include "pointcloud/PointPicker.h"
#include "projected/Projected3DWidget.h"
#include "projected/ProjectedPointClouds.h"
#include "shell/WorkbenchContext.h"
#include "text/Utf8.h"

#include <QAction>
#include <QFileInfo>

namespace Terrolan {

using namespace JqDomain;

namespace {

PointCloudSource SourceOf(const std::shared_ptr<PointCloudLayer>& layer)
{
    PointCloudSource source{.id = layer->id,
                            .name = layer->name,
                            .colorIndex = layer->colorIndex,
                            .bounds = layer->bounds(),
                            .hasRgb = layer->data().hasRgb(),
                            .store = layer->directStore};
    if (layer->packageData)
        source.packagePath = layer->sourcePath();
    if (layer->packageData && layer->blockStream)
        source.visitShownPoints = [layer](const MapExtent& range, const PointCloudVisitor& visit,
                                          const PointCloudBoxFilter& mayMatter) {
            layer->blockStream->visitCachedPointsInRange(range, visit, mayMatter);
            for (const auto& point : layer->packageData->rootPoints())
                if (range.Contains(point.x, point.y))
                    visit(point);
        };
    return source;
}

PointCloudSource MergeSourceOf(const std::shared_ptr<const DeVozIO::DirectLasLodStore>& store)
{
    return {.id = {.source = "merged_pointcloud"},
            .name = QFileInfo(ToQString(store->Sources().front())).completeBaseName(),
            .bounds = store->Bounds(),
            .hasRgb = store->AllHaveColour(),
            .store = store};
}

} // namespace

PointCloudPickController::PointCloudPickController(WorkbenchContext& context,
                                                   PointCloudController& clouds)
    : m_context(context), m_clouds(clouds)
{
    context.input.installPicking(
        [this](ViewKind view, QPointF position) { return pickPointCloudAt(view, position); },
        [this](ViewKind view, QPointF position) { return snap(view, position); });
    context.views.view<Projected3DWidget>().setCloudQueries(
        {.pointAt = [&input = context.input](QPointF position) -> std::optional<osg::Vec3d> {
             const auto hit = input.pickPointCloudAt(ViewKind::Projected, position);
             return hit ? std::optional(osg::Vec3d(hit->x, hit->y, hit->z)) : std::nullopt;
         },
         .heightAt = [this](QPointF position) -> std::optional<double> {
             const auto hit = seenIn3D(position);
             return hit ? std::optional(hit->z) : std::nullopt;
         },
         .pointsNear = std::bind_front(&PointCloudPickController::pointsNear, this)});
    connect(&clouds, &PointCloudController::layersChanged, this,
            &PointCloudPickController::sourcesChanged);
}

std::vector<PointCloudSource> PointCloudPickController::sources(ViewKind view) const
{
    std::vector<PointCloudSource> found;
    for (const auto& layer : m_clouds.visibleLayers(view)) {
        found.push_back(SourceOf(layer));
        if (view == ViewKind::Planar)
            found.back().name = QFileInfo(layer->sourcePath()).completeBaseName();
    }
    if (view == ViewKind::Planar && !m_clouds.planarCloud() && m_mergeStore &&
        m_mergeStore->SourceCount() > 0)
        found.push_back(MergeSourceOf(m_mergeStore));
    return found;
}

void PointCloudPickController::setMergeStore(
    std::shared_ptr<const DeVozIO::DirectLasLodStore> store)
{
    m_mergeStore = std::move(store);
    emit sourcesChanged();
}

std::optional<PointCloudHit> PointCloudPickController::pickPointCloudAt(ViewKind view,
                                                                        QPointF position) const
{
    if (view == ViewKind::Globe)
        return std::nullopt;
    return view == ViewKind::Planar ? pickPlanar(position) : pickProjected(position);
}

std::optional<PointCloudHit> PointCloudPickController::pickPlanar(QPointF position) const
{
    const auto& view = m_context.views.view<OsgPlanarWidget>();
    const auto at = view.screenToMap(position);
    const auto corner = view.screenToMap(position + QPointF(1, 1) * PointPicker::Radius);
    if (!at || !corner)
        return std::nullopt;
    const double dx = std::abs(corner->x() - at->x()), dy = std::abs(corner->y() - at->y());
    PointPicker picker(*at, *corner);
    for (const PointCloudSource& source : sources(ViewKind::Planar))
        picker.search(source, {at->x() - dx, at->x() + dx, at->y() - dy, at->y() + dy});
    return picker.hit();
}

std::optional<PointCloudHit> PointCloudPickController::pickProjected(QPointF position) const
{
    const auto hit = seenIn3D(position);
    const bool isNear = hit && hit->screenDistance <= PointPicker::Radius * PointPicker::Radius;
    return isNear && !m_context.views.view<Projected3DWidget>().isHidden(position, hit->z)
               ? hit
               : std::nullopt;
}

/// The nearest point of what the projected view shows there. It may be farther away than a pick
/// reaches.
std::optional<PointCloudHit> PointCloudPickController::seenIn3D(QPointF position) const
{
    auto& view = m_context.views.view<Projected3DWidget>();
    if (!view.clouds().hasPointCloudVertices() || view.size().isEmpty())
        return std::nullopt;
    // A drag can take the mouse out of the view, to points that nobody sees.
    if (!(QRectF({}, view.size()) + QMarginsF(1, 1, 1, 1) * PointPicker::Radius).contains(position))
        return std::nullopt;
    const auto clouds = sources(ViewKind::Projected);
    const auto searchWithin = [&](double reach) {
        PointPicker picker(view.viewProjectionMatrix(), view.size(), position, reach);
        for (const PointCloudSource& source : clouds)
            if (const auto ground = view.screenSquareGroundBounds(
                    position, reach, source.bounds.minZ, source.bounds.maxZ))
                picker.search(source, *ground);
        return picker;
    };
    const PointPicker picker = searchWithin(PointPicker::Radius);
    constexpr double farthest = 5; // in metres; beside a dense cloud more would take long
    const double reach =
        std::min(picker.reachForSurface(), farthest / view.viewCenterAndScale().unitsPerPixel);
    return reach > PointPicker::Radius ? searchWithin(reach).hit() : picker.hit();
}

/// Of the clouds in the projected view, and enough to tell how far apart they are.
PointHeightIndex PointCloudPickController::pointsNear(double east, double north) const
{
    constexpr std::size_t enough = 64;
    auto& overview = m_context.views.view<Projected3DWidget>().clouds();
    const bool isOnCloud = overview.heightOver(east, north, {}, Ground::Shown).has_value();
    const auto clouds = sources(ViewKind::Projected);
    const osg::ref_ptr points = new osg::Vec3Array;
    // In metres. Beside a dense cloud, 64 would take long.
    const auto farthest = [&] { return isOnCloud || !points->empty() ? 64 : 8; };
    for (double reach = 1; points->size() < enough && reach <= farthest(); reach *= 2) {
        points->clear();
        const auto query = PointCloudPackageQueryRequest().Over(
            {east - reach, east + reach, north - reach, north + reach});
        for (const PointCloudSource& cloud : clouds)
            VisitAllPoints(cloud, query, [&](const PointCloudPackagePoint& point) {
                points->push_back(osg::Vec3d(point.x - east, point.y - north, point.z));
            });
    }
    return {points, {east, north, 0}};
}

std::optional<CoordinatePoint> PointCloudPickController::snap(ViewKind view, QPointF position)
{
    if (!m_context.commands.action(Command::PointSnap).isChecked())
        return std::nullopt;
    if (view == ViewKind::Projected && m_context.input.isToolActive())
        m_clouds.refreshFocusDetail(position);
    const auto hit = pickPointCloudAt(view, position);
    if (!hit) {
        m_context.input.clearPointCloudHover();
        return std::nullopt;
    }
    m_context.input.showPickedPointMarker(view, *hit);
    return CoordinatePoint{hit->x, hit->y, hit->z};
}

} // namespace Terrolan
