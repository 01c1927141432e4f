#include "flightlayers/LocalPlanes.h"

#include "AngleUnits.h"
#include "OrderStatistics.h"
#include "jobs/ParallelFor.h"

#include <Eigen/LU>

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

struct OverlapCell {
    StripCell key;
    std::uint64_t sampleCount = 0;
    double medianZ = 0;
    std::optional<LocalPlane> plane;

    bool SharesPlaceWith(const OverlapCell& other) const
    {
        return key.cellX == other.key.cellX && key.cellY == other.key.cellY;
    }
};

std::vector<OverlapCell> BuildOverlapCells(std::vector<FlightLayerSample> samples)
{
    std::ranges::sort(samples, {}, [](const FlightLayerSample& sample) {
        return std::tie(sample.cell, sample.z);
    });
    std::vector<OverlapCell> cells;
    for (auto first = samples.begin(), end = first; first != samples.end(); first = end) {
        end = std::find_if(first, samples.end(), [&](const FlightLayerSample& sample) {
            return sample.cell != first->cell;
        });
        const std::size_t count = end - first;
        cells.push_back({first->cell, count, (first[(count - 1) / 2].z + first[count / 2].z) / 2});
    }
    return cells;
}

struct Neighbour {
    Vector3d basis; // 1, east and north of the centre
    double z = 0;
};

std::vector<Neighbour> WindowAround(const StripCell& centre, int radius,
                                    const std::vector<OverlapCell>& cells, double gridSize)
{
    std::vector<Neighbour> window;
    for (int column = -radius; column <= radius; ++column) {
        const StripCell first{centre.cellX + column, centre.cellY - radius, centre.stripIndex},
            last{first.cellX, centre.cellY + radius, centre.stripIndex};
        for (auto cell = std::ranges::lower_bound(cells, first, {}, &OverlapCell::key);
             cell != cells.end() && cell->key <= last; ++cell)
            if (cell->key.stripIndex == centre.stripIndex)
                window.push_back(
                    {{1, column * gridSize, (cell->key.cellY - centre.cellY) * gridSize},
                     cell->medianZ});
    }
    return window;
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

/// A wider window is taken as long as the normal stays.
std::optional<LocalPlane> FitAdaptiveLocalPlane(const StripCell& centre,
                                                const std::vector<OverlapCell>& cells,
                                                double gridSize)
{
    std::optional<LocalPlane> current;
    for (const auto& [radius, fewest] : {std::pair{1, 6u}, {2, 12u}, {3, 20u}})
        if (const auto window = WindowAround(centre, radius, cells, gridSize);
            window.size() >= fewest)
            if (const auto wider = FitLocalPlane(window);
                wider && (!current || wider->DegreesTo(*current) <= 2))
                current = wider;
    return current;
}

void FitPlanesOfSharedCells(std::vector<OverlapCell>& cells, double gridSize,
                            const JqShared::CancelCallback& canceled)
{
    constexpr std::size_t CellsBetweenPolls = 4096;
    for (std::size_t first = 0; first < cells.size(); first += CellsBetweenPolls) {
        JqShared::ThrowIfCanceled(canceled);
        JqShared::ParallelFor(
            std::min(CellsBetweenPolls, cells.size() - first), JqShared::HardwareThreads(),
            [&](std::size_t i, unsigned) {
                i += first;
                if ((i > 0 && cells[i].SharesPlaceWith(cells[i - 1])) ||
                    (i + 1 < cells.size() && cells[i].SharesPlaceWith(cells[i + 1])))
                    cells[i].plane = FitAdaptiveLocalPlane(cells[i].key, cells, gridSize);
            });
    }
}

PlaneComparison Compare(const OverlapCell& a, const OverlapCell& b)
{
    PlaneComparison result{a.key, b.key.stripIndex, a.sampleCount + b.sampleCount};
    if (!a.plane || !b.plane)
        return result;
    result.distance =
        (a.plane->normal + b.plane->normal).normalized().z() * (a.plane->height - b.plane->height);
    result.roughness = (a.plane->sigma + b.plane->sigma) / 2;
    result.normalAngle = a.plane->DegreesTo(*b.plane);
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
    auto cells = BuildOverlapCells(std::move(samples));
    FitPlanesOfSharedCells(cells, gridSize, canceled);
    std::vector<PlaneComparison> comparisons;
    for (auto a = cells.begin(); a != cells.end(); ++a)
        for (auto b = a + 1; b != cells.end() && a->SharesPlaceWith(*b); ++b)
            comparisons.push_back(Compare(*a, *b));
    return comparisons;
}

} // namespace JqAlgorithm
