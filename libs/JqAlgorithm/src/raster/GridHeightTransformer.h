#pragma once

#include "coordinates/T47PointChain.h"
#include "raster/RasterGeometry.h"

namespace JqAlgorithm {

/// Sends the cells of an elevation raster through the height model of a T47 set, each at its own
/// position in the source plane. The model is smooth and linear in the height, so it is computed
/// on nodes 64 cells apart; where that misses by more than 0.1 mm, it is computed for every cell.
class GridHeightTransformer {
public:
    /// When the chain changes the plane, `grid` lies in the target plane, for the raster has
    /// been resampled; else in the source plane. The chain must outlive the object.
    GridHeightTransformer(const T47PointChain& chain, const JqDomain::GeoTransform& grid);

    /// In place and on all cores: whole rows of `width` cells, from row `top` of the grid. Nodata
    /// cells stay. Throws the sentence for the user at any other cell that has no result.
    void TransformRows(std::span<double> heights, int width, int top,
                       std::optional<double> noData) const;

private:
    struct Patch;

    bool Interpolate(const Patch& patch) const;
    void ComputeEveryCell(const Patch& patch) const;
    /// Turns columns and rows into eastings and northings; false when one failed and is NaN.
    bool ToSourcePlane(std::span<double> x, std::span<double> y) const;

    const T47PointChain& m_chain;
    JqDomain::GeoTransform m_grid;
};

} // namespace JqAlgorithm
