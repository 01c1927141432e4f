#include "flightlayers/LocalPlanes.h"

#include "AngleUnits.h"
#include "OrderStatistics.h"
#include "jobs/ParallelFor.h"

#include <Eigen/LU>

#include <array>
#include <map>
#include <optional>

namespace JqAlgorithm {
namespace {

using Eigen::Vector3d;

struct LocalPlane {
    double height = 0; // at the cell's centre
    Vector3d normal;
    double sigma = 0;

    double DegreesTo(const LocalPlane& other) const
    {
        return std::acos(std::clamp(normal.dot(other.normal), -1.0, 1.0)) * DegreesPerRadian;
    }
};

/// What one strip measured in a grid cell.
struct CellHeight {
    StripCell key;
    std::uint64_t sampleCount = 0;
    EastNorth at; // the samples' mean: at a swath's edge they fill only part of the cell
    double medianZ = 0;
};

std::vector<CellHeight> CellHeights(std::vector<FlightLayerSample> samples)
{
    std::ranges::sort(samples, {}, [](const FlightLayerSample& sample) {
        return std::tie(sample.cell, sample.z);
    });
    std::vector<CellHeight> cells;
    for (auto first = samples.begin(), end = first; first != samples.end(); first = end) {
        EastNorth sum;
        for (; end != samples.end() && end->cell == first->cell; ++end)
            sum = sum + (end->at - first->at);
        const std::size_t count = end - first;
        cells.push_back({first->cell, count, first->at + sum * (1.0 / count),
                         (first[(count - 1) / 2].z + first[count / 2].z) / 2});
    }
    return cells;
}

/// A grid cell that both strips of a pair hold.
using SharedCell = std::array<CellHeight, 2>;

/// By the strips, the lower index first; each list is ordered by cell.
std::map<std::pair<int, int>, std::vector<SharedCell>>
CellsSharedByPairs(const std::vector<CellHeight>& cells)
{
    std::map<std::pair<int, int>, std::vector<SharedCell>> pairs;
    for (auto a = cells.begin(); a != cells.end(); ++a)
        for (auto b = a + 1;
             b != cells.end() && b->key.cellX == a->key.cellX && b->key.cellY == a->key.cellY; ++b)
            pairs[{a->key.stripIndex, b->key.stripIndex}].push_back({*a, *b});
    return pairs;
}

struct Neighbour {
    Vector3d basis; // 1, east and north of the centre
    double z = 0;
};

/// For each of the two strips, its heights around a cell.
std::array<std::vector<Neighbour>, 2> WindowsAround(const StripCell& centre, int radius,
                                                    const std::vector<SharedCell>& cells,
                                                    double gridSize)
{
    const auto place = [](const SharedCell& cell) {
        return std::pair(cell[0].key.cellX, cell[0].key.cellY);
    };
    const EastNorth origin = centre.Centre(gridSize);
    std::array<std::vector<Neighbour>, 2> windows;
    for (int column = -radius; column <= radius; ++column) {
        const std::pair first{centre.cellX + column, centre.cellY - radius},
            last{first.first, centre.cellY + radius};
        for (auto cell = std::ranges::lower_bound(cells, first, {}, place);
             cell != cells.end() && place(*cell) <= last; ++cell) {
            for (const int strip : {0, 1}) {
                const EastNorth apart = (*cell)[strip].at - origin;
                windows[strip].push_back({{1, apart.east, apart.north}, (*cell)[strip].medianZ});
            }
        }
    }
    return windows;
}

/// Robust; nothing for a surface that is rough or steep.
std::optional<LocalPlane> FitLocalPlane(const std::vector<Neighbour>& window)
{
    std::vector<double> weights(window.size(), 1), residuals(window.size());
    Vector3d plane;
    double sigma = 0;
    for (int pass = 0; pass < 4; ++pass) {
        Eigen::Matrix3d normal = Eigen::Matrix3d::Zero();
        Vector3d right = Vector3d::Zero();
        for (std::size_t i = 0; i < window.size(); ++i) {
            normal += weights[i] * window[i].basis * window[i].basis.transpose();
            right += weights[i] * window[i].z * window[i].basis;
        }
        const Eigen::PartialPivLU<Eigen::Matrix3d> factors(normal);
        if (!(factors.matrixLU().diagonal().cwiseAbs().minCoeff() > 1e-10))
            return {};
        plane = factors.solve(right);
        for (std::size_t i = 0; i < window.size(); ++i)
            residuals[i] = window[i].z - plane.dot(window[i].basis);
        const auto deviations = DistancesFrom(MedianOf(residuals), residuals);
        sigma = 1.4826 * MedianOf(deviations);
        const double limit = 2.5 * std::max(sigma, 0.005);
        std::ranges::transform(deviations, weights.begin(), [&](double deviation) {
            return limit / std::max(deviation, limit);
        });
    }
    if (!(sigma <= 0.12 && plane.tail<2>().norm() <= 1.5))
        return {};
    return LocalPlane{plane[0], Vector3d(-plane[1], -plane[2], 1).normalized(), sigma};
}

/// Both planes rest on the same cells, since curved ground has another plane in every window. A
/// wider window is taken as long as the normals stay.
std::optional<std::array<LocalPlane, 2>>
FitAdaptivePlanes(const StripCell& centre, const std::vector<SharedCell>& cells, double gridSize)
{
    std::optional<std::array<LocalPlane, 2>> current;
    for (const auto& [radius, fewest] : {std::pair{1, 6u}, {2, 12u}, {3, 20u}}) {
        const auto windows = WindowsAround(centre, radius, cells, gridSize);
        if (windows[0].size() < fewest)
            continue;
        const auto first = FitLocalPlane(windows[0]), second = FitLocalPlane(windows[1]);
        if (first && second &&
            (!current ||
             (first->DegreesTo((*current)[0]) <= 2 && second->DegreesTo((*current)[1]) <= 2)))
            current = {*first, *second};
    }
    return current;
}

PlaneComparison CompareAt(const SharedCell& cell, const std::vector<SharedCell>& cells,
                          double gridSize)
{
    PlaneComparison result{cell[0].key, cell[1].key.stripIndex,
                           cell[0].sampleCount + cell[1].sampleCount};
    const auto planes = FitAdaptivePlanes(cell[0].key, cells, gridSize);
    if (!planes)
        return result;
    const auto& [a, b] = *planes;
    result.distance = (a.normal + b.normal).normalized().z() * (a.height - b.height);
    result.roughness = (a.sigma + b.sigma) / 2;
    result.normalAngle = a.DegreesTo(b);
    result.verdict = result.normalAngle > 5           ? PlaneComparison::NormalInconsistent
                     : std::abs(result.distance) <= 1 ? PlaneComparison::Accepted
                                                      : PlaneComparison::DistanceOutlier;
    return result;
}

} // namespace

StripCell StripCell::At(double x, double y, int strip, double gridSize)
{
    const auto index = [&](double coordinate) {
        return std::int64_t(std::clamp(std::floor(coordinate / gridSize), -1e18, 1e18));
    };
    return {index(x), index(y), strip};
}

std::vector<PlaneComparison> CompareLocalPlanes(std::vector<FlightLayerSample> samples,
                                                double gridSize,
                                                const JqShared::CancelCallback& canceled)
{
    constexpr std::size_t CellsBetweenPolls = 4096;
    std::vector<PlaneComparison> comparisons;
    for (const auto& [strips, cells] : CellsSharedByPairs(CellHeights(std::move(samples)))) {
        for (std::size_t first = 0; first < cells.size(); first += CellsBetweenPolls) {
            JqShared::ThrowIfCanceled(canceled);
            const std::size_t done = comparisons.size(),
                              count = std::min(CellsBetweenPolls, cells.size() - first);
            comparisons.resize(done + count);
            JqShared::ParallelFor(count, JqShared::HardwareThreads(), [&](std::size_t i, unsigned) {
                comparisons[done + i] = CompareAt(cells[first + i], cells, gridSize);
            });
        }
    }
    return comparisons;
}

} // namespace JqAlgorithm
