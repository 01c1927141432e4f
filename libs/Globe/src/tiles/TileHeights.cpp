#include "tiles/TileHeights.h"

namespace Globe {

float HeightIn(const TileKey& key, double across, double up, const HeightGrid& grid,
               const TileKey& gridKey)
{
    const double size = std::ldexp(1.0, gridKey.level - key.level);
    return InterpolateHeight(grid.data(), GridSize, GridSize, (key.x + across) * size - gridKey.x,
                             gridKey.y + 1 - (key.y + 1 - up) * size);
}

HeightGrid ComposeHeights(const TileKey& key, std::span<const GeoHeightField> fields,
                          const HeightGrid* parent)
{
    const GeoExtent extent = key.extent();
    const auto heightAt = [&](double across, double up) {
        for (const GeoHeightField& field : fields) {
            const float height = field.heightAt(extent.west + across * extent.width(),
                                                extent.south + up * extent.height());
            if (!IsNoData(height))
                return height;
        }
        return parent ? HeightIn(key, across, up, *parent, key.parent()) : 0;
    };
    HeightGrid grid;
    for (int row = 0; row < GridSize; ++row)
        for (int column = 0; column < GridSize; ++column)
            grid[row * GridSize + column] =
                heightAt(column / (GridSize - 1.0), row / (GridSize - 1.0));
    return grid;
}

} // namespace Globe
