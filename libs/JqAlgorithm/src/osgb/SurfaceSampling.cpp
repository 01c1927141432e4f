#include "osgb/SurfaceSampling.h"

#include "Errors.h"

#include <algorithm>
#include <climits>
#include <optional>

namespace JqAlgorithm {
namespace {

using JqDomain::MapExtent;

constexpr Rgb8 White{255, 255, 255};
constexpr double DedupeCell = 0.2;
constexpr int StripStep = 256; // the height of a GeoTIFF's tiles
constexpr int MostStripCells = 1 << 28;

struct Weights {
    double Blend(double a, double b, double c) const
    {
        return (1 - second - third) * a + second * b + third * c;
    }

    double second, third;
};

/// A triangle in plan, held relative to its first corner.
class PlanTriangle {
public:
    explicit PlanTriangle(const MeshTriangle& triangle)
        : a(triangle.corners[0]), b(triangle.corners[1]), c(triangle.corners[2]),
          m_twiceArea((b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x))
    {
    }

    /// Nothing outside. An edge is inside; a triangle seen edge-on has no inside.
    std::optional<Weights> BarycentricWeights(double x, double y) const
    {
        const double dx = x - a.x, dy = y - a.y;
        const Weights w{(dx * (c.y - a.y) - dy * (c.x - a.x)) / m_twiceArea,
                        (dy * (b.x - a.x) - dx * (b.y - a.y)) / m_twiceArea};
        const bool inside =
            w.second >= -1e-12 && w.third >= -1e-12 && w.second + w.third <= 1 + 1e-12;
        return inside && std::abs(m_twiceArea) >= 1e-10 ? std::optional(w) : std::nullopt;
    }

    double Height(const Weights& w) const { return w.Blend(a.z, b.z, c.z); }

    float SampleTriangleHeight(double x, double y, double cellSize) const
    {
        float highest = NoSurface;
        for (const double dy : {-0.25, 0.25})
            for (const double dx : {-0.25, 0.25})
                if (const auto w = BarycentricWeights(x + dx * cellSize, y + dy * cellSize))
                    highest = std::max<float>(highest, Height(*w));
        return highest;
    }

    const MeshCorner &a, &b, &c;

private:
    double m_twiceArea;
};

MapExtent ExtentOf(const MeshTriangle& triangle)
{
    const auto& [a, b, c] = triangle.corners;
    return {std::min({a.x, b.x, c.x}), std::max({a.x, b.x, c.x}), std::min({a.y, b.y, c.y}),
            std::max({a.y, b.y, c.y})};
}

/// Calls `visit(triangle, plan, x, y, index)` for the centre of each cell in each triangle's box.
template <class Visit>
void ForEachCandidate(const SurfaceMesh& mesh, const GridStrip& strip, const Visit& visit)
{
    const ExportGrid& grid = strip.grid;
    const auto cell = [&](double distance, int least, int most) {
        return int(std::clamp<double>(distance / grid.cellSize, least, most - 1));
    };
    for (const MeshTriangle& triangle : mesh.triangles) {
        const MapExtent box = ExtentOf(triangle);
        if (!strip.Meets(box))
            continue;
        const PlanTriangle plan(triangle);
        const int west = cell(box.minX - grid.westX, 0, grid.columns),
                  east = cell(box.maxX - grid.westX, 0, grid.columns);
        const int south = cell(grid.northY - box.minY, strip.rowBegin, strip.rowEnd);
        for (int row = cell(grid.northY - box.maxY, strip.rowBegin, strip.rowEnd); row <= south;
             ++row)
            for (int column = west; column <= east; ++column)
                visit(triangle, plan, grid.CentreX(column), grid.CentreY(row),
                      std::size_t(row - strip.rowBegin) * grid.columns + column);
    }
}

Rgb8 CornerColour(const MeshTriangle& triangle, const MeshCorner& corner)
{
    return triangle.texture ? SampleTexelBilinear(*triangle.texture, corner.s, corner.t) : White;
}

Rgb8 BlendCornerColours(const MeshTriangle& triangle, const Weights& w)
{
    const auto& [first, second, third] = triangle.corners;
    const Rgb8 a = CornerColour(triangle, first), b = CornerColour(triangle, second),
               c = CornerColour(triangle, third);
    Rgb8 colour;
    for (int i = 0; i < 3; ++i)
        colour[i] = w.Blend(a[i], b[i], c[i]) + 0.5;
    return colour;
}

} // namespace

ExportGrid GridCovering(const MapExtent& extent, double cellSize)
{
    const double west = std::floor(extent.minX / cellSize),
                 north = std::ceil(extent.maxY / cellSize);
    const double columns = std::ceil(extent.maxX / cellSize) - west,
                 rows = north - std::floor(extent.minY / cellSize);
    Require(cellSize > 0 && columns <= MostStripCells / StripStep && rows <= INT_MAX / 2,
            "输出格网过大，请检查模型范围，或把“分辨率(米)”的数值改大");
    return {west * cellSize, north * cellSize, cellSize, std::max(1, int(columns)),
            std::max(1, int(rows))};
}

bool GridStrip::Meets(const MapExtent& extent) const
{
    return extent.maxY >= grid.northY - rowEnd * grid.cellSize &&
           extent.minY <= grid.northY - rowBegin * grid.cellSize;
}

std::vector<GridStrip> SplitIntoStrips(const ExportGrid& grid)
{
    const int rows = std::min(4096, MostStripCells / grid.columns / StripStep * StripStep);
    std::vector<GridStrip> strips;
    for (int row = 0; row < grid.rows; row += rows)
        strips.push_back({grid, row, std::min(grid.rows, row + rows)});
    return strips;
}

MapExtent ExtentOf(const SurfaceMesh& mesh)
{
    MapExtent extent = ExtentOf(mesh.triangles.front());
    for (const MeshTriangle& triangle : mesh.triangles)
        extent = extent.United(ExtentOf(triangle));
    return extent;
}

Rgb8 SampleTexelBilinear(const MeshTexture& texture, double s, double t)
{
    if (!texture.data)
        return {128, 128, 128};
    const int lastX = texture.width - 1, lastY = texture.height - 1;
    const double x = std::clamp<double>(texture.pixelCoordinates ? s : s * lastX, 0, lastX);
    const double y = std::clamp<double>(texture.pixelCoordinates ? t : t * lastY, 0, lastY);
    const int left = x, below = y;
    const double fx = x - left, fy = y - below;
    const std::uint8_t* texel =
        texture.data.get() + below * texture.rowBytes + left * texture.pixelBytes;
    const std::size_t right = left < lastX ? texture.pixelBytes : 0,
                      up = below < lastY ? texture.rowBytes : 0;
    Rgb8 colour;
    for (int i = 0; i < 3; ++i) {
        const std::uint8_t* at = texel + texture.channels[i];
        colour[i] = (at[0] * (1 - fx) + at[right] * fx) * (1 - fy) +
                    (at[up] * (1 - fx) + at[up + right] * fx) * fy + 0.5;
    }
    return colour;
}

void HeightSampler::Add(const SurfaceMesh& mesh)
{
    ForEachCandidate(
        mesh, strip,
        [&](const MeshTriangle&, const PlanTriangle& plan, double x, double y, std::size_t index) {
            heights[index] =
                std::max(heights[index], plan.SampleTriangleHeight(x, y, strip.grid.cellSize));
        });
}

void ColourSampler::Add(const SurfaceMesh& mesh)
{
    ForEachCandidate(mesh, strip,
                     [&](const MeshTriangle& triangle, const PlanTriangle& plan, double x, double y,
                         std::size_t index) {
                         const auto w = plan.BarycentricWeights(x, y);
                         if (!triangle.texture || !w || plan.Height(*w) <= depths[index])
                             return;
                         depths[index] = plan.Height(*w);
                         colours[index] = SampleTexelBilinear(
                             *triangle.texture, w->Blend(plan.a.s, plan.b.s, plan.c.s),
                             w->Blend(plan.a.t, plan.b.t, plan.c.t));
                     });
}

void SpacedPointSampler::Add(const SurfaceMesh& mesh)
{
    ForEachCandidate(mesh, strip,
                     [&](const MeshTriangle& triangle, const PlanTriangle& plan, double x, double y,
                         std::size_t index) {
                         const float height = plan.SampleTriangleHeight(x, y, strip.grid.cellSize);
                         if (height <= depths[index])
                             return;
                         depths[index] = height;
                         const auto centre = plan.BarycentricWeights(x, y);
                         colours[index] = centre ? BlendCornerColours(triangle, *centre) : White;
                     });
}

void SpacedPointSampler::AppendPoints(std::vector<DedupedVertex>& points) const
{
    const ExportGrid& grid = strip.grid;
    for (std::size_t i = 0; i < depths.size(); ++i)
        if (depths[i] != NoSurface)
            points.push_back({{grid.CentreX(i % grid.columns),
                               grid.CentreY(strip.rowBegin + i / grid.columns), depths[i]},
                              colours[i]});
}

std::size_t VertexDeduper::Hash::operator()(const Key& key) const
{
    return (key[0] * 0x9E3779B97F4A7C15 + key[1]) * 0xC2B2AE3D27D4EB4F + key[2];
}

void VertexDeduper::Add(const SurfaceMesh& mesh)
{
    for (const MeshTriangle& triangle : mesh.triangles)
        for (const MeshCorner& corner : triangle.corners)
            if (m_seen
                    .insert({std::llround(corner.x / DedupeCell),
                             std::llround(corner.y / DedupeCell),
                             std::llround(corner.z / DedupeCell)})
                    .second)
                points.push_back({corner, CornerColour(triangle, corner)});
}

} // namespace JqAlgorithm
