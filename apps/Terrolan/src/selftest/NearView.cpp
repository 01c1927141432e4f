#include "selftest/NearView.h"

#include "planar/OsgPlanarWidget.h"
#include "projected/Projected3DWidget.h"
#include "shell/WorkbenchContext.h"

namespace Terrolan {

using JqDomain::PointCloudRange;

namespace {

/// More than a float vertex is off, up to 1000 km from its origin.
constexpr double RoundingMargin = 0.05;

PointCloudRange groundInSight(const ViewArea& views, ViewKind view, const PointCloudLayer& layer)
{
    const auto [west, east, south, north] =
        view == ViewKind::Planar
            ? views.view<OsgPlanarWidget>().visibleExtent()
            : views.view<Projected3DWidget>()
                  .visibleGroundBounds(layer.bounds().minZ, layer.bounds().maxZ)
                  .value_or(MapExtent());
    return {west, east, south, north};
}

PointCloudRange widened(const PointCloudRange& box, double margin)
{
    return {box.minX - margin, box.maxX + margin, box.minY - margin, box.maxY + margin};
}

} // namespace

NearView::NearView(const SelfTestRun& run, ViewKind view, const PointCloudLayer& layer)
    : sight(run, view), box(groundInSight(run.context.views, view, layer))
{
    const auto isInSight = [this](const osg::Vec3d& point) { return sight.contains(point); };
    const auto isHidden = [&](const osg::Vec3d& point) {
        return !box.Contains(point.x(), point.y()) || !isInSight(point);
    };
    auto around = rawPoints(layer, widened(box, RoundingMargin),
                            view == ViewKind::Projected ? &sight.viewProjection() : nullptr);
    isRead = around.has_value();
    raw = std::move(around).value_or(SortedPoints());
    expectedDrawn = std::ranges::count_if(raw, [&, origin = layer.origin()](const auto& point) {
        return isInSight(osg::Vec3d(osg::Vec3f(point - origin)) + origin);
    });
    std::erase_if(raw, isHidden);
    cached = layer.blockStream ? cachedPoints(*layer.blockStream, box) : raw;
    std::erase_if(cached, isHidden);
    drawn = countDrawnPoints(layer, isInSight);
}

std::optional<osg::Vec3d> NearView::pickFirstPoint(const SelfTestRun& run, ViewKind view) const
{
    const auto hit = run.context.input.pickPointCloudAt(view, sight.pixelOf(raw.at(0)));
    return hit ? std::optional(osg::Vec3d(hit->x, hit->y, hit->z)) : std::nullopt;
}

} // namespace Terrolan
