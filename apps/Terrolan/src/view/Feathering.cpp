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

} // namespace Terrolan
