#pragma once

#include "geo/TileKey.h"

#include <QImage>

namespace Globe {

/// The image for one of a tile's `CoveringTiles`.
struct ImagePiece {
    TileKey wanted;
    /// That tile or one of its ancestors.
    TileKey key;
    QImage image;
};

struct LayerPieces {
    Profile profile = Profile::GlobalGeodetic;
    float opacity = 1;
    std::vector<ImagePiece> pieces;
};

/// The picture of a geodetic tile from its layers, the lowest first. It is transparent where they
/// have no piece. All images have `ImageLayer::PixelFormat`.
QImage BlendTile(const TileKey& key, const std::vector<LayerPieces>& layers);

} // namespace Globe
