#include "pointcloud/PointCloudBulk.h"

#include <algorithm>

namespace Terrolan {

namespace {

/// The middle 98 %, widened by as much again on both sides.
std::pair<float, float> UsualSpan(const osg::Vec3Array& points, int axis)
{
    std::vector<float> values;
    for (const osg::Vec3& point : points)
        values.push_back(point[axis]);
    const auto low = values.begin() + values.size() / 100,
               high = values.end() - 1 - values.size() / 100;
    std::ranges::nth_element(values, low);
    std::nth_element(low + 1, high, values.end());
    const float width = std::max(*high - *low, 1.0f);
    return {*low - width, *high + width};
}

} // namespace

JqDomain::PointCloudBounds BulkOf(const PointDisplayArrays& cloud)
{
    const osg::Vec3Array& points = *cloud.overviewPositions();
    if (points.size() < 3)
        return cloud.bounds();
    const auto [west, east] = UsualSpan(points, 0);
    const auto [south, north] = UsualSpan(points, 1);
    auto bulk = JqDomain::PointCloudBounds::Empty();
    bool isAll = true;
    for (const osg::Vec3& point : points) {
        const bool isNear =
            west <= point.x() && point.x() <= east && south <= point.y() && point.y() <= north;
        const osg::Vec3d place = cloud.displayOrigin() + osg::Vec3d(point);
        if (isNear)
            bulk.Include(place.x(), place.y(), place.z());
        isAll &= isNear;
    }
    return isAll ? cloud.bounds() : bulk;
}

} // namespace Terrolan
