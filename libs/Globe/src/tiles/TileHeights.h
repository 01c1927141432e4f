#pragma once

#include "geo/GeoHeightField.h"
#include "geo/TileKey.h"

#include <array>
#include <span>

namespace Globe {

/// A height for each vertex of a tile, row by row from the south.
using HeightGrid = std::array<float, GridSize * GridSize>;

/// The heights one step beyond a tile's eastern, western, northern and southern edge, each from the
/// south or west.
using HeightRim = std::array<std::array<float, GridSize>, 4>;

/// At fractions of a tile's width and height, from the grid of that tile or of an ancestor.
float HeightIn(const TileKey& key, double across, double up, const HeightGrid& grid,
               const TileKey& gridKey);

/// Each vertex takes the first of `fields` that has data there, else the parent tile's height,
/// else 0. A field covers the tile or one of its ancestors.
HeightGrid ComposeHeights(const TileKey& key, std::span<const GeoHeightField> fields,
                          const HeightGrid* parent);

} // namespace Globe
