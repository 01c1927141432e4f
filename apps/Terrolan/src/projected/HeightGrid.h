#pragma once

#include "levelstore/ElevationSamples.h"
#include "projected/ViewRay.h"
#include "raster/RasterGeometry.h"

#include <osg/Geometry>
#include <osg/Texture2D>

#include <cstdint>
#include <span>
#include <vector>

namespace Terrolan {

using JqDomain::MapExtent;

osg::Vec3d CenterOf(const MapExtent& extent);

/// 0 where a cell is invalid, rising smoothly to 1 over `width` cells from there. The grid's own
/// border is no edge. All 1 when `width` isn't positive.
std::vector<float> FeatherWeights(std::span<const std::uint8_t> validity, int columns, int rows,
                                  int width);

struct HeightRange {
    double min = std::numeric_limits<double>::infinity();
    double max = -std::numeric_limits<double>::infinity();

    bool isEmpty() const { return min > max; }
    void include(const HeightRange& other);
};

/// Heights at 2 x 2 or more nodes, of which the outer ones lie on the extent's edges. Rows run from
/// the north.
struct HeightGrid {
    HeightGrid(const MapExtent& extent, int columns, int rows);

    double eastOf(int column) const;
    double northOf(int row) const;
    std::size_t validCount() const;
    HeightRange range() const;
    /// Between the nodes; nothing beside the grid and in its holes.
    std::optional<double> heightAt(double east, double north) const;
    /// Where a line of sight first meets the ground, all of which lies between these heights.
    std::optional<osg::Vec3d> firstHit(const ViewRay& ray, const HeightRange& between) const;

    MapExtent extent;
    int columns;
    int rows;
    std::vector<float> heights;
    std::vector<std::uint8_t> validity;
};

/// Triangles between the valid nodes, from black (lowest) to white, around `CenterOf(extent)`.
osg::ref_ptr<osg::Geometry> MeshHeightGrid(const HeightGrid& grid);
/// Without it, a ray takes milliseconds to find what it hits.
void AddPickTree(osg::Geometry& mesh);
std::size_t TriangleCount(const osg::Geometry& mesh);

/// From RGBA bytes with rows from the north.
osg::ref_ptr<osg::Texture2D> MakeNorthUpTexture(std::span<const osg::Vec4ub> texels, int width,
                                                int height);
/// Lays a texture that covers `ground` over a mesh whose vertices lie around `origin`.
void DrapeTexture(osg::Geometry& mesh, const osg::Vec3d& origin, osg::Texture2D* texture,
                  const MapExtent& ground);

/// A mesh at its place in the map, ready to be drawn.
osg::ref_ptr<osg::Node> PlaceMesh(osg::Geometry* mesh, const osg::Vec3d& origin);

} // namespace Terrolan
