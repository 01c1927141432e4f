#include "pointcloud/PointCloudBulk.h"

#include <algorithm>

namespace Terrolan {

using JqDomain::PointCloudBounds;

namespace {

struct Span {
    double low, high;
};

/// An end of `all` beyond the middle 98 % of the points, widened by as much again on both sides, is
/// drawn in to the outermost point within.
Span WithoutStrays(std::span<const osg::Vec3d> points, int axis, const Span& all)
{
    std::vector<double> values;
    for (const osg::Vec3d& point : points)
        values.push_back(point[axis]);
    const auto low = values.begin() + values.size() / 100,
               high = values.end() - 1 - values.size() / 100;
    std::ranges::nth_element(values, low);
    std::nth_element(low + 1, high, values.end());
    const double width = std::max(*high - *low, 1.0), least = *low - width, most = *high + width;
    std::erase_if(values, [=](double value) { return value < least || value > most; });
    const auto [first, last] = std::ranges::minmax(values);
    return {all.low < least ? first : all.low, all.high > most ? last : all.high};
}

} // namespace

PointCloudBounds BulkOf(std::span<const osg::Vec3d> points, const PointCloudBounds& all)
{
    if (points.size() < 3)
        return all;
    const auto [west, east] = WithoutStrays(points, 0, {all.minX, all.maxX});
    const auto [south, north] = WithoutStrays(points, 1, {all.minY, all.maxY});
    const auto [bottom, top] = WithoutStrays(points, 2, {all.minZ, all.maxZ});
    return {west, east, south, north, bottom, top};
}

PointCloudBounds BulkOf(const PointDisplayArrays& cloud)
{
    std::vector<osg::Vec3d> points;
    for (const osg::Vec3& offset : *cloud.overviewPositions())
        points.push_back(cloud.displayOrigin() + offset);
    return BulkOf(points, cloud.bounds());
}

} // namespace Terrolan
