#pragma once

#include "CoordinatePoint.h"

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

namespace JqAlgorithm {

using Rgb8 = std::array<std::uint8_t, 3>;

/// A view of an image of one byte a channel.
struct MeshTexture {
    std::shared_ptr<const std::uint8_t> data; // null: a form that can't be read, shown grey
    int width = 0;
    int height = 0;
    std::size_t pixelBytes = 0;
    std::size_t rowBytes = 0;
    std::array<int, 3> channels{0, 1, 2}; // where red, green and blue lie in a pixel
    bool pixelCoordinates = false;        // else they run from 0 to 1
};

struct MeshCorner : JqDomain::CoordinatePoint {
    double s = 0;
    double t = 0;
};

/// In world coordinates, all finite.
struct MeshTriangle {
    std::array<MeshCorner, 3> corners;
    const MeshTexture* texture = nullptr;
};

/// The triangles of one tile.
struct SurfaceMesh {
    std::vector<MeshTriangle> triangles;
    std::vector<std::unique_ptr<MeshTexture>> textures;
};

struct DedupedVertex : JqDomain::CoordinatePoint {
    Rgb8 colour{};
};

} // namespace JqAlgorithm
