#pragma once

#include <cstddef>

namespace Terrolan {

/// The coarsest level whose pixels look no larger than 1.25 pixels of the screen, of which each
/// covers `screenPixel` on the map. The levels run from the finest; `sizeOf` gives the size of a
/// level's pixels on the map.
template <class Levels, class SizeOf>
std::size_t LevelForScreen(const Levels& levels, double screenPixel, const SizeOf& sizeOf)
{
    std::size_t chosen = 0;
    while (chosen + 1 < levels.size() && sizeOf(levels[chosen + 1]) <= 1.25 * screenPixel)
        ++chosen;
    return chosen;
}

} // namespace Terrolan
