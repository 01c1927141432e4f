#include "flightlayers/LocalPlanes.h"

#include "AngleUnits.h"
#include "OrderStatistics.h"
#include "jobs/ParallelFor.h"

#include <Eigen/LU>

#include <array>
#include <map>
#include <optional>
#include <span>

namespace JqAlgorithm {
namespace {

using Eigen::Vector3d;

struct LocalPlane {
    double height = 0; // at the cell's centre
    Vector3d normal;
    double sigma = 0;

    EastNorth Slope() const { return EastNorth{normal.x(), normal.y()} * (-1 / normal.z()); }
    double DegreesTo(const LocalPlane& other) const
    {
        return std::acos(std::clamp(normal.dot(other.normal), -1.0, 1.0)) * DegreesPerRadian;
    }
};

/// One strip's samples in a grid cell, and their extent.
struct CellSamples {
    /// Of a dense cloud it keeps some hundred, which come to stand first in `own`.
    explicit CellSamples(std::span<FlightLayerSample> own) : count(own.size())
    {
        for (const FlightLayerSample& sample : own) {
            east = {std::min(east.low, sample.at.east), std::max(east.high, sample.at.east)};
            north = {std::min(north.low, sample.at.north), std::max(north.high, sample.at.north)};
        }
        const std::size_t step = count / 250 + 1;
        samples = own.first((count - 1) / step + 1);
        for (std::size_t i = 0; i < samples.size(); ++i)
            own[i] = own[i * step];
    }

    const StripCell& Key() const { return samples.front().cell; }
    bool Covers(EastNorth place) const
    {
        return east.Holds(place.east) && north.Holds(place.north);
    }
    const FlightLayerSample& NearestTo(EastNorth place) const
    {
        return *std::ranges::min_element(samples, {}, [&](const FlightLayerSample& sample) {
            const EastNorth apart = sample.at - place;
            return apart.Along(apart);
        });
    }

    std::size_t count;
    std::span<const FlightLayerSample> samples;
    ValueSpan east, north;
};

std::vector<CellSamples> CellsOf(std::span<FlightLayerSample> sorted)
{
    std::vector<CellSamples> cells;
    for (auto first = sorted.begin(), end = first; first != sorted.end(); first = end) {
        end = std::find_if(first, sorted.end(), [&](const FlightLayerSample& sample) {
            return sample.cell != first->cell;
        });
        cells.emplace_back(std::span(first, end));
    }
    return cells;
}

/// A grid cell that both strips of a pair hold.
struct SharedCell {
    /// The strips are compared where their samples lie closest together, so that neither curved
    /// ground nor plants look like a layering. The slope bridges the way between two samples.
    void Measure(EastNorth slope = {})
    {
        std::vector<FlightLayerSample> shared;
        std::ranges::copy_if(
            first.samples, std::back_inserter(shared),
            [&](const FlightLayerSample& sample) { return second.Covers(sample.at); });
        if (shared.empty())
            shared.assign(first.samples.begin(), first.samples.end());
        EastNorth sum;
        for (const FlightLayerSample& sample : shared)
            sum = sum + (sample.at - shared[0].at);
        middle = shared[0].at + sum * (1.0 / shared.size());
        std::vector<double> levels, distances;
        for (const FlightLayerSample& sample : shared) {
            const FlightLayerSample& nearest = second.NearestTo(sample.at);
            levels.push_back(sample.z - (sample.at - middle).Along(slope));
            distances.push_back(sample.z - nearest.z - (sample.at - nearest.at).Along(slope));
        }
        heights[0] = MedianOf(std::move(levels));
        heights[1] = heights[0] - MedianOf(std::move(distances));
    }

    std::pair<std::int64_t, std::int64_t> Place() const
    {
        return {first.Key().cellX, first.Key().cellY};
    }

    CellSamples first, second;
    EastNorth middle; // of the ground that both cover, at a swath's edge only part of the cell
    std::array<double, 2> heights{}; // at the middle
};

/// By the strips, the lower index first; each list is ordered by cell.
std::map<std::pair<int, int>, std::vector<SharedCell>>
CellsSharedByPairs(std::span<FlightLayerSample> sorted)
{
    const auto cells = CellsOf(sorted);
    std::map<std::pair<int, int>, std::vector<SharedCell>> pairs;
    for (auto a = cells.begin(); a != cells.end(); ++a)
        for (auto b = a + 1; b != cells.end() && b->Key().cellX == a->Key().cellX &&
                             b->Key().cellY == a->Key().cellY;
             ++b)
            pairs[{a->Key().stripIndex, b->Key().stripIndex}].push_back({*a, *b});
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
    const EastNorth origin = centre.Centre(gridSize);
    std::array<std::vector<Neighbour>, 2> windows;
    for (int column = -radius; column <= radius; ++column) {
        const std::pair first{centre.cellX + column, centre.cellY - radius},
            last{first.first, centre.cellY + radius};
        for (auto cell = std::ranges::lower_bound(cells, first, {}, &SharedCell::Place);
             cell != cells.end() && cell->Place() <= last; ++cell) {
            const EastNorth at = cell->middle - origin;
            for (const int strip : {0, 1})
                windows[strip].push_back({{1, at.east, at.north}, cell->heights[strip]});
        }
    }
    return windows;
}

/// Robust; nothing for a surface that is steep or rougher than `roughest`.
std::optional<LocalPlane> FitLocalPlane(const std::vector<Neighbour>& window, double roughest)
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
    if (!(sigma <= roughest && plane.tail<2>().norm() <= 1.5))
        return {};
    return LocalPlane{plane[0], Vector3d(-plane[1], -plane[2], 1).normalized(), sigma};
}

/// Both planes rest on the same cells, since curved ground has another plane in every window. A
/// wider window is taken as long as the normals stay.
std::optional<std::array<LocalPlane, 2>> FitAdaptivePlanes(const StripCell& centre,
                                                           const std::vector<SharedCell>& cells,
                                                           double gridSize, double roughest)
{
    std::optional<std::array<LocalPlane, 2>> current;
    for (const auto& [radius, fewest] : {std::pair{1, 6u}, {2, 12u}, {3, 20u}}) {
        const auto windows = WindowsAround(centre, radius, cells, gridSize);
        if (windows[0].size() < fewest)
            continue;
        const auto first = FitLocalPlane(windows[0], roughest),
                   second = FitLocalPlane(windows[1], roughest);
        if (first && second &&
            (!current ||
             (first->DegreesTo((*current)[0]) <= 2 && second->DegreesTo((*current)[1]) <= 2)))
            current = {*first, *second};
    }
    return current;
}

PlaneComparison Compare(const SharedCell& cell,
                        const std::optional<std::array<LocalPlane, 2>>& planes)
{
    PlaneComparison result{cell.first.Key(), cell.second.Key().stripIndex,
                           cell.first.count + cell.second.count};
    if (!planes)
        return result;
    const auto& [a, b] = *planes;
    result.heightDifference = a.height - b.height;
    result.distance = (a.normal + b.normal).normalized().z() * result.heightDifference;
    result.roughness = (a.sigma + b.sigma) / 2;
    result.normalAngle = a.DegreesTo(b);
    result.verdict =
        result.normalAngle > 5 ? PlaneComparison::NormalInconsistent : PlaneComparison::Accepted;
    return result;
}

/// More than a metre is an outlier. But a whole strip may be metres off, after a slip in its
/// trajectory: then it is a metre from the pair's usual distance. Reeds, of which each strip sees
/// the ground elsewhere, put it now above and now below the other.
void RejectOutliers(std::span<PlaneComparison> ofPair)
{
    constexpr std::size_t FewestForSlip = 10;
    std::vector<double> distances;
    for (const PlaneComparison& cell : ofPair)
        if (cell.verdict == PlaneComparison::Accepted)
            distances.push_back(cell.distance);
    const double median = distances.size() < FewestForSlip ? 0 : MedianOf(distances);
    const double usual = std::abs(median) > 1 && LieOnOneSideOf(0, distances) ? median : 0;
    for (PlaneComparison& cell : ofPair)
        if (cell.verdict == PlaneComparison::Accepted && std::abs(cell.distance - usual) > 1)
            cell.verdict = PlaneComparison::DistanceOutlier;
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
    std::ranges::sort(samples, {}, &FlightLayerSample::cell);
    std::vector<PlaneComparison> comparisons;
    for (auto& [strips, cells] : CellsSharedByPairs(samples)) {
        std::vector<std::optional<std::array<LocalPlane, 2>>> planes(cells.size());
        const auto forEachCell = [&](const auto& work) {
            constexpr std::size_t CellsBetweenPolls = 4096;
            for (std::size_t first = 0; first < cells.size(); first += CellsBetweenPolls) {
                JqShared::ThrowIfCanceled(canceled);
                JqShared::ParallelFor(std::min(CellsBetweenPolls, cells.size() - first),
                                      JqShared::HardwareThreads(),
                                      [&](std::size_t i, unsigned) { work(first + i); });
            }
        };
        const auto fitAll = [&](double roughest) {
            forEachCell([&](std::size_t i) {
                planes[i] = FitAdaptivePlanes(cells[i].first.Key(), cells, gridSize, roughest);
            });
        };
        forEachCell([&](std::size_t i) { cells[i].Measure(); });
        fitAll(0.30); // steep ground looks rough until its slope is known
        forEachCell([&](std::size_t i) {
            if (planes[i])
                cells[i].Measure(((*planes[i])[0].Slope() + (*planes[i])[1].Slope()) * 0.5);
        });
        fitAll(0.12);
        std::ranges::transform(cells, planes, std::back_inserter(comparisons), Compare);
        RejectOutliers(std::span(comparisons).last(cells.size()));
    }
    return comparisons;
}

} // namespace JqAlgorithm
