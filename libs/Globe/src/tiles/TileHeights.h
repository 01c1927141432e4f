#pragma once

#include "geo/GeoHeightField.h"
#include "geo/TileKey.h"

#include <array>
#include <span>

namespace Globe {

/// The vertices along a tile's edge.
inline constexpr int GridSize = 33;

/// A height for each vertex of a tile, row by row from the south.
using HeightGrid = std::array<float, GridSize * GridSize>;

/// Each vertex takes the first of `fields` that has data there, else the parent tile's height,
/// else 0. A field covers the tile or one of its ancestors.
HeightGrid ComposeHeights(const TileKey& key, std::span<const GeoHeightField> fields,
                          const HeightGrid* parent);

} // namespace Globe
