#include "selftest/RawPoints.h"

#include "Errors.h"
#include "pointcloud/PointCloudPackageWorkflow.h"

#include <algorithm>

namespace Terrolan {

using namespace JqDomain;

namespace {

/// `visitAll` hands each point to the visitor that it is given.
SortedPoints Collect(const std::function<void(const PointCloudVisitor&)>& visitAll)
{
    SortedPoints points;
    visitAll([&](const PointCloudPackagePoint& point) { points.push_back(PositionOf(point)); });
    std::sort(points.begin(), points.end());
    return points;
}

} // namespace

SortedPoints PointsInOrder(const std::vector<PointCloudPackagePoint>& points)
{
    return Collect([&](const PointCloudVisitor& visit) { std::ranges::for_each(points, visit); });
}

std::optional<SortedPoints> RawPoints(const PointCloudLayer& layer, const MapExtent& range,
                                      const osg::Matrixd* camera)
{
    if (layer.directStore)
        return Collect([&](const PointCloudVisitor& visit) {
            layer.directStore->VisitPointsInRange(range, visit);
        });
    PointCloudPackageQueryRequest request;
    request.packagePath = layer.sourcePath().toStdString();
    request.minX = range.minX;
    request.maxX = range.maxX;
    request.minY = range.minY;
    request.maxY = range.maxY;
    request.finestLevelOnly = true;
    if (camera) {
        request.useViewFrustum = true;
        request.clipExtent = 1.01;
        std::copy_n(camera->ptr(), 16, request.viewProjection.begin());
    }
    const auto result = DeVozWorkflow::PointCloudPackageWorkflow::Query(request);
    return result.success ? std::optional(PointsInOrder(result.points)) : std::nullopt;
}

SortedPoints CachedPoints(const JqcBlockStream& stream, const MapExtent& range)
{
    return Collect(
        [&](const PointCloudVisitor& visit) { stream.visitCachedPointsInRange(range, visit); });
}

std::vector<PointCloudPackagePoint> OverviewOf(const DeVozIO::DirectLasLodStore& store,
                                               std::uint64_t cap)
{
    auto overview = store.QueryOverview(cap);
    Require(!overview.points.empty(), "点云总览没有可供自检的点");
    return std::move(overview.points);
}

osg::Vec3d MiddlePointOf(const DeVozIO::DirectLasLodStore& store)
{
    const auto points = OverviewOf(store);
    return PositionOf(points[points.size() / 2]);
}

} // namespace Terrolan
