#include "selftest/StoreChecks.h"

#include "pointcloud/DirectLasLodQueryController.h"
#include "selftest/CloudChecks.h"
#include "selftest/ProfileIndexScenario.h"
#include "selftest/RawPoints.h"

#include <QElapsedTimer>

namespace Terrolan {

using namespace JqDomain;
using DeVozIO::DirectLasLodStore;

namespace {

constexpr std::uint64_t SmallBudget = 137;

/// Floats relative to the display origin, as the card gets them; sorted.
using Offsets = std::vector<osg::Vec3f>;

Offsets OffsetsInStore(const PointCloudLayer& layer)
{
    const DirectLasLodStore& store = *layer.directStore;
    const osg::Vec3d origin = layer.origin();
    Offsets offsets;
    offsets.reserve(store.PointCount());
    for (const PointCloudPackagePoint& point : OverviewOf(store, store.PointCount()))
        offsets.emplace_back(PositionOf(point) - origin);
    std::sort(offsets.begin(), offsets.end());
    return offsets;
}

Offsets OffsetsInBlocks(const PointCloudLayer& layer)
{
    Offsets offsets;
    offsets.reserve(layer.directData->residentPointCount());
    for (const osg::Geometry* block : BlockGeometries(layer))
        if (const auto* vertices =
                dynamic_cast<const osg::Vec3Array*>(block ? block->getVertexArray() : nullptr))
            offsets.insert(offsets.end(), vertices->begin(), vertices->end());
    std::sort(offsets.begin(), offsets.end());
    return offsets;
}

void CheckProfiles(const DirectLasLodStore& store)
{
    const PointCloudBounds& bounds = store.Bounds();
    PointCloudProfileRequest line{bounds.minX, bounds.minY, bounds.maxX, bounds.maxY};
    for (const double width : {0.01, 1.0, 10.0, 100.0}) {
        line.totalWidth = width;
        CompareIndexedProfile(store, line);
    }
    std::swap(line.startX, line.endX);
    std::swap(line.startY, line.endY);
    CompareIndexedProfile(store, line);

    const auto stopped = store.ExtractProfile(line, {}, [] { return true; });
    Require(stopped.canceled && !stopped.success, "索引剖面取消失败");
    line.totalWidth = 0;
    Require(!store.ExtractProfile(line, {}, {}).success, "索引剖面未校验宽度");
}

void CheckThinning(const DirectLasLodStore& store)
{
    const auto thin = store.QueryOverview(SmallBudget);
    const auto denser = store.QueryOverview(SmallBudget + 1);
    Require(thin.success && thin.points.size() <= SmallBudget &&
                denser.points.size() <= SmallBudget + 1,
            "显示抽稀超过点数预算");
    Require(std::ranges::includes(PointsInOrder(denser.points), PointsInOrder(thin.points),
                                  std::less<>()),
            "加密采样改变已有点集");
}

/// The requests never pause, so a controller that waits for a rest delivers nothing, however long
/// it is given.
void CheckQueriesAreNotStarved(const std::shared_ptr<DirectLasLodStore>& store)
{
    int delivered = 0;
    DirectLasLodQueryController queries;
    queries.setStore(store);
    queries.setInteractive(true);
    queries.setResultHandler(
        [&](const DirectLasQueryResult& result, std::uint64_t) { delivered += result.success; });
    const MapExtent all = store->Bounds().Range().Widened(1, 1);
    QElapsedTimer sinceRequest;
    sinceRequest.start();
    const bool served = ProcessEventsUntil(
        [&] {
            // A busy machine's pause is a rest after all, so the count begins anew.
            if (sinceRequest.hasExpired(60))
                delivered = 0;
            sinceRequest.start();
            queries.requestView(all, SmallBudget, 0);
            return delivered >= 2;
        },
        60'000);
    queries.cancel();
    Require(served, "连续调度饿死后台查询");
}

} // namespace

void CheckResidentPoints(const PointCloudLayer& layer)
{
    Require(IsShownResident(layer) &&
                layer.directData->residentPointCount() == layer.directStore->PointCount(),
            "LAS 未完整常驻");
    const Offsets stored = OffsetsInStore(layer);
    Require(stored == OffsetsInBlocks(layer), "常驻绘制点与原始内存点不一致");
}

void CheckStoreQueries(const std::shared_ptr<DirectLasLodStore>& store)
{
    CheckProfiles(*store);
    CheckThinning(*store);
    CheckQueriesAreNotStarved(store);
}

} // namespace Terrolan
