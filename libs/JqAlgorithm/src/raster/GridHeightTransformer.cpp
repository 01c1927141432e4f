#include "raster/GridHeightTransformer.h"

#include "Errors.h"
#include "jobs/ParallelFor.h"

#include <algorithm>

namespace JqAlgorithm {
namespace {

constexpr int NodeSpacing = 64;
constexpr double Tolerance = 0.0001;
constexpr double UpperNodeHeight = 4000;
constexpr char NoNumber[] = "DEM 高程点转换失败：文件里有 NaN，却没有标明 NaN 是无数据值。"
                            "请先标明，再转换";

/// A place in a patch, 0 to 1 across and down, and a height.
struct Probe {
    double u, v, height;
};

/// The corners at two heights, then the checks. A saddle shows at the edges but not in the middle.
constexpr std::array<Probe, 11> Probes{{{0, 0, 0},
                                        {1, 0, 0},
                                        {0, 1, 0},
                                        {1, 1, 0},
                                        {0, 0, UpperNodeHeight},
                                        {1, 0, UpperNodeHeight},
                                        {0, 1, UpperNodeHeight},
                                        {1, 1, UpperNodeHeight},
                                        {0.5, 0.5, UpperNodeHeight / 2},
                                        {0.5, 0, 0},
                                        {0, 0.5, 0}}};
constexpr std::size_t FirstCheck = 8;
using ProbeValues = std::array<double, Probes.size()>;

double Between(double from, double to, double part)
{
    return from + (to - from) * part;
}

/// The height model along one row of a patch, from the results at its corners.
class RowModel {
public:
    RowModel(const ProbeValues& results, double v)
        : m_lowLeft(Between(results[0], results[2], v)),
          m_lowRight(Between(results[1], results[3], v)),
          m_highLeft(Between(results[4], results[6], v)),
          m_highRight(Between(results[5], results[7], v))
    {
    }

    double At(double u, double height) const
    {
        return Between(Between(m_lowLeft, m_lowRight, u), Between(m_highLeft, m_highRight, u),
                       height * (1 / UpperNodeHeight));
    }

private:
    double m_lowLeft, m_lowRight, m_highLeft, m_highRight;
};

} // namespace

struct GridHeightTransformer::Patch {
    JqDomain::PixelWindow window; // in the grid
    double* cells;
    std::size_t stride;
    std::optional<double> noData;

    double* Row(int row) const { return cells + row * stride; }
    bool IsNoData(double cell) const
    {
        return noData && (cell == *noData || (std::isnan(cell) && std::isnan(*noData)));
    }
};

GridHeightTransformer::GridHeightTransformer(const T47PointChain& chain,
                                             const JqDomain::GeoTransform& grid)
    : m_chain(chain), m_grid(grid)
{
}

void GridHeightTransformer::TransformRows(std::span<double> heights, int width, int top,
                                          std::optional<double> noData) const
{
    const std::size_t stride = width;
    const int rows = heights.size() / stride;
    const std::size_t across = (width - 1) / NodeSpacing + 1;
    const std::size_t down = (rows + NodeSpacing - 1) / NodeSpacing;
    JqShared::ParallelFor(across * down, JqShared::HardwareThreads(), [&](std::size_t i, unsigned) {
        const int x = i % across * NodeSpacing, y = i / across * NodeSpacing;
        const Patch patch{
            {x, top + y, std::min(NodeSpacing, width - x), std::min(NodeSpacing, rows - y)},
            &heights[y * stride + x],
            stride,
            noData};
        if (!Interpolate(patch))
            ComputeEveryCell(patch);
    });
}

bool GridHeightTransformer::Interpolate(const Patch& patch) const
{
    const auto [left, top, width, height] = patch.window;
    ProbeValues x, y, results;
    for (std::size_t i = 0; i < Probes.size(); ++i) {
        x[i] = left + Probes[i].u * width;
        y[i] = top + Probes[i].v * height;
        results[i] = Probes[i].height;
    }
    if (!ToSourcePlane(x, y) || m_chain.TransformColumnsForward(x, y, results) > 0)
        return false;
    for (std::size_t i = FirstCheck; i < Probes.size(); ++i) {
        const Probe& check = Probes[i];
        if (std::abs(RowModel(results, check.v).At(check.u, check.height) - results[i]) > Tolerance)
            return false;
    }

    const double step = 1.0 / width;
    for (int row = 0; row < height; ++row) {
        const RowModel model(results, (row + 0.5) / height);
        double* cells = patch.Row(row);
        for (int column = 0; column < width; ++column) {
            if (patch.IsNoData(cells[column]))
                continue;
            cells[column] = model.At((column + 0.5) * step, cells[column]);
            Require(std::isfinite(cells[column]), NoNumber);
        }
    }
    return true;
}

void GridHeightTransformer::ComputeEveryCell(const Patch& patch) const
{
    std::vector<double> x, y, heights;
    std::vector<double*> places;
    for (int row = 0; row < patch.window.height; ++row) {
        for (int column = 0; column < patch.window.width; ++column) {
            if (double* cell = patch.Row(row) + column; !patch.IsNoData(*cell)) {
                Require(std::isfinite(*cell), NoNumber);
                x.push_back(patch.window.x + column + 0.5);
                y.push_back(patch.window.y + row + 0.5);
                heights.push_back(*cell);
                places.push_back(cell);
            }
        }
    }
    Require(ToSourcePlane(x, y), "DEM 高程点逆转换失败");
    Require(m_chain.TransformColumnsForward(x, y, heights) == 0, "DEM 高程点转换失败");
    for (std::size_t i = 0; i < places.size(); ++i)
        *places[i] = heights[i];
}

bool GridHeightTransformer::ToSourcePlane(std::span<double> x, std::span<double> y) const
{
    JqDomain::ApplyGeoTransform(m_grid, x, y);
    if (!m_chain.ChangesPlane())
        return true;
    std::vector<double> heights(x.size());
    return m_chain.TransformColumnsInverse(x, y, heights) == 0;
}

} // namespace JqAlgorithm
