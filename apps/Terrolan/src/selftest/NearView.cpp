#include "selftest/NearView.h"

#include "planar/OsgPlanarWidget.h"
#include "projected/Projected3DWidget.h"
#include "shell/WorkbenchContext.h"

namespace Terrolan {

using JqDomain::MapExtent;

namespace {

/// More than a float vertex is off, up to 1000 km from its origin.
constexpr double RoundingMargin = 0.05;

MapExtent GroundInSight(const ViewArea& views, ViewKind view, const PointCloudLayer& layer)
{
    if (view == ViewKind::Planar)
        return views.view<OsgPlanarWidget>().visibleExtent();
    return views.view<Projected3DWidget>()
        .visibleGroundBounds(layer.bounds().minZ, layer.bounds().maxZ)
        .value_or(MapExtent());
}

} // namespace

NearView::NearView(const SelfTestRun& run, ViewKind view, const PointCloudLayer& layer)
    : sight(run, view), box(GroundInSight(run.context.views, view, layer))
{
    const auto isInSight = [this](const osg::Vec3d& point) { return sight.contains(point); };
    const auto isHidden = [&](const osg::Vec3d& point) {
        return !box.Contains(point.x(), point.y()) || !isInSight(point);
    };
    auto around = RawPoints(layer, box.Widened(RoundingMargin, RoundingMargin),
                            view == ViewKind::Projected ? &sight.viewProjection() : nullptr);
    isRead = around.has_value();
    raw = std::move(around).value_or(SortedPoints());
    expectedDrawn = std::ranges::count_if(raw, [&, origin = layer.origin()](const auto& point) {
        return isInSight(osg::Vec3d(osg::Vec3f(point - origin)) + origin);
    });
    std::erase_if(raw, isHidden);
    cached = layer.blockStream ? CachedPoints(*layer.blockStream, box) : raw;
    std::erase_if(cached, isHidden);
    drawn = CountDrawnPoints(layer, isInSight);
}

std::optional<osg::Vec3d> NearView::pickFirstPoint(const SelfTestRun& run, ViewKind view) const
{
    const auto hit = run.context.input.pickPointCloudAt(view, sight.pixelOf(raw.at(0)));
    return hit ? std::optional(osg::Vec3d(hit->x, hit->y, hit->z)) : std::nullopt;
}

} // namespace Terrolan
