#include "tiles/TileHeights.h"

namespace Globe {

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
        if (!parent)
            return 0.0f;
        return InterpolateHeight(parent->data(), GridSize, GridSize, (key.x % 2 + across) / 2,
                                 (1 - key.y % 2 + up) / 2);
    };
    HeightGrid grid;
    for (int row = 0; row < GridSize; ++row)
        for (int column = 0; column < GridSize; ++column)
            grid[row * GridSize + column] =
                heightAt(column / (GridSize - 1.0), row / (GridSize - 1.0));
    return grid;
}

} // namespace Globe
