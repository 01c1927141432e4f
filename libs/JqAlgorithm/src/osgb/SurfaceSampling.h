#pragma once

#include "osgb/SurfaceMesh.h"
#include "raster/RasterGeometry.h"

#include <unordered_set>

// A model seen from straight above, where the highest surface wins. Each sampler holds one strip
// of a grid and takes the meshes that reach it one after the other.
namespace JqAlgorithm {

inline constexpr float NoSurface = -99999;

/// Rows run from north to south.
struct ExportGrid {
    double westX = 0;
    double northY = 0;
    double cellSize = 1;
    int columns = 0;
    int rows = 0;

    double CentreX(int column) const { return westX + (column + 0.5) * cellSize; }
    double CentreY(int row) const { return northY - (row + 0.5) * cellSize; }
};

/// On multiples of the cell size. Throws for one that can't be held.
ExportGrid GridCovering(const JqDomain::MapExtent& extent, double cellSize);

struct GridStrip {
    ExportGrid grid;
    int rowBegin = 0;
    int rowEnd = 0; // one past the last

    std::size_t CellCount() const { return std::size_t(rowEnd - rowBegin) * grid.columns; }
    bool Meets(const JqDomain::MapExtent& extent) const;
};

std::vector<GridStrip> SplitIntoStrips(const ExportGrid& grid);

/// Of a mesh with at least one triangle.
JqDomain::MapExtent ExtentOf(const SurfaceMesh& mesh);

/// Coordinates beyond the image take its edge.
Rgb8 SampleTexelBilinear(const MeshTexture& texture, double s, double t);

/// A cell has the greatest height at its four quarter points.
struct HeightSampler {
    explicit HeightSampler(const GridStrip& rows)
        : strip(rows), heights(rows.CellCount(), NoSurface)
    {
    }
    void Add(const SurfaceMesh& mesh);

    GridStrip strip;
    std::vector<float> heights;
};

/// A cell shows the texture at its centre, or is black.
struct ColourSampler {
    explicit ColourSampler(const GridStrip& rows)
        : strip(rows), depths(rows.CellCount(), NoSurface), colours(rows.CellCount())
    {
    }
    void Add(const SurfaceMesh& mesh);

    GridStrip strip;
    std::vector<float> depths;
    std::vector<Rgb8> colours;
};

/// A point on each cell's centre, with the height of `HeightSampler` and the corners' colours.
struct SpacedPointSampler : ColourSampler {
    using ColourSampler::ColourSampler;
    void Add(const SurfaceMesh& mesh);
    void AppendPoints(std::vector<DedupedVertex>& points) const;
};

/// Keeps the first corner in each cube of 0.2 m.
class VertexDeduper {
public:
    void Add(const SurfaceMesh& mesh);

    std::vector<DedupedVertex> points;

private:
    using Key = std::array<std::int64_t, 3>;
    struct Hash {
        std::size_t operator()(const Key& key) const;
    };
    std::unordered_set<Key, Hash> m_seen;
};

} // namespace JqAlgorithm
