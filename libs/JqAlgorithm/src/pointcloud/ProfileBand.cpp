#include "pointcloud/ProfileBand.h"

#include "Errors.h"

namespace JqAlgorithm {

using namespace JqDomain;

bool ProfileBand::Contains(const MapExtent& range) const
{
    return Contains(range.minX, range.minY) && Contains(range.minX, range.maxY) &&
           Contains(range.maxX, range.minY) && Contains(range.maxX, range.maxY);
}

bool ProfileBand::MayTouch(const MapExtent& range) const
{
    if (box.Misses(range))
        return false;
    constexpr double rounding = 1e-7;
    const double halfX = (range.maxX - range.minX) / 2;
    const double halfY = (range.maxY - range.minY) / 2;
    const double along = Along(range.minX + halfX, range.minY + halfY);
    const double across = Across(range.minX + halfX, range.minY + halfY);
    const double reachAlong = halfX * std::abs(ux) + halfY * std::abs(uy) + rounding;
    const double reachAcross = halfX * std::abs(uy) + halfY * std::abs(ux) + rounding;
    return !(along + reachAlong < 0 || along - reachAlong > length ||
             std::abs(across) > reachAcross + halfWidth);
}

ProfileBand NormalizeProfileRequest(const PointCloudProfileRequest& request)
{
    for (const double value : {request.startX, request.startY, request.endX, request.endY})
        Require(std::isfinite(value), "断面起点或终点坐标无效。");
    Require(request.totalWidth >= 0.01 && request.totalWidth <= 100,
            "断面总宽度必须在 0.01 至 100 米之间。");
    const double dx = request.endX - request.startX;
    const double dy = request.endY - request.startY;
    const double length = std::hypot(dx, dy);
    Require(std::isfinite(length) && length >= 0.01, "断面起点和终点距离过近。");

    const double half = request.totalWidth * 0.5;
    const auto [west, east] = std::minmax(request.startX, request.endX);
    const auto [south, north] = std::minmax(request.startY, request.endY);
    return {.startX = request.startX,
            .startY = request.startY,
            .length = length,
            .ux = dx / length,
            .uy = dy / length,
            .halfWidth = half,
            .box = {west - half, east + half, south - half, north + half}};
}

PointCloudProfileResult StartProfileResult(const PointCloudProfileRequest& request)
{
    return {.startX = request.startX,
            .startY = request.startY,
            .endX = request.endX,
            .endY = request.endY,
            .totalWidth = request.totalWidth};
}

} // namespace JqAlgorithm
