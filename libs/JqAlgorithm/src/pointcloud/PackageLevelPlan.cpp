#include "pointcloud/PackageLevelPlan.h"

#include <cmath>

namespace JqAlgorithm {
namespace {

constexpr int MostTiles = 16'384;
constexpr int MostLevels = 31;

std::uint64_t DivideUp(std::uint64_t value, std::uint64_t divisor)
{
    return value / divisor + (value % divisor != 0);
}

} // namespace

std::vector<PackageLevelPlan>
PlanPackageLevels(std::uint64_t pointCount, const JqDomain::MapExtent& extent,
                  const JqDomain::PointCloudPackageBuildRequest& request)
{
    const double width = std::max(extent.maxX - extent.minX, 1.0);
    const double height = std::max(extent.maxY - extent.minY, 1.0);
    const std::uint64_t perTile = std::max(request.tileTargetPoints, SmallestPackageLimit);
    const auto tiles = std::clamp<std::uint64_t>(DivideUp(pointCount, perTile), 1, MostTiles);
    const double wanted = std::ceil(std::sqrt(width / height * double(tiles)));
    int columns = 1 + ClampedGridIndex(wanted - 1, MostTiles);
    int rows = int(DivideUp(tiles, columns));
    while (columns * rows > MostTiles)
        --(columns >= rows ? columns : rows);

    const std::uint64_t rootLimit = std::max(request.rootPointLimit, SmallestPackageLimit);
    std::vector<PackageLevelPlan> levels;
    for (int level = 0; level < MostLevels; ++level) {
        const std::uint64_t step = std::uint64_t(1) << (2 * level);
        levels.push_back({{level, columns, rows, step, 0},
                          extent.minX,
                          extent.minY,
                          width / columns,
                          height / rows});
        if (columns * rows == 1 && DivideUp(pointCount, step) <= rootLimit)
            break;
        columns = (columns + 1) / 2;
        rows = (rows + 1) / 2;
    }
    return levels;
}

} // namespace JqAlgorithm
