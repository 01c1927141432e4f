#include "view/Feathering.h"

#include <algorithm>

namespace Terrolan {

std::vector<int> DistancesToHoles(std::span<const std::uint8_t> validity, int columns, int rows,
                                  int most, const RasterEdges& edges)
{
    const auto beyond = [most](bool isEdge) { return isEdge ? 0 : most; };
    std::vector<int> distances(validity.size());
    std::size_t cell = 0;
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column, ++cell) {
            const int left = column > 0 ? distances[cell - 1] : beyond(edges.left);
            const int above = row > 0 ? distances[cell - columns] : beyond(edges.top);
            distances[cell] = validity[cell] ? std::min({left + 1, above + 1, most}) : 0;
        }
    }
    for (int row = rows - 1; row >= 0; --row) {
        for (int column = columns - 1; column >= 0; --column) {
            --cell;
            const int right = column + 1 < columns ? distances[cell + 1] : beyond(edges.right);
            const int below = row + 1 < rows ? distances[cell + columns] : beyond(edges.bottom);
            distances[cell] = std::min({distances[cell], right + 1, below + 1});
        }
    }
    return distances;
}

void ExtendColours(std::span<osg::Vec4ub> texels, int columns, int rows)
{
    const auto extend = [&](osg::Vec4ub& texel, int column, int row) {
        for (int y = std::max(row - 1, 0); y <= std::min(row + 1, rows - 1); ++y)
            for (int x = std::max(column - 1, 0); x <= std::min(column + 1, columns - 1); ++x)
                if (const osg::Vec4ub& other = texels[std::size_t(y) * columns + x]; other.a() > 0)
                    return texel.set(other.r(), other.g(), other.b(), 0);
    };
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            if (osg::Vec4ub& texel = texels[std::size_t(row) * columns + column]; texel.a() == 0)
                extend(texel, column, row);
}

} // namespace Terrolan
