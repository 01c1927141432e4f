#include "pointcloud/EvenOrder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <random>

namespace JqAlgorithm {

using JqDomain::PointCloudPackagePoint;

namespace {

constexpr int FinestLevel = 10; // 1024 cubes along a side

/// The cubes that hold a point. Those of a level are cut into eight for the next. Two cubes may
/// share a bit, which only puts a point off to a finer level.
class OccupiedCubes {
public:
    explicit OccupiedCubes(std::span<const PointCloudPackagePoint> points)
        : m_bits(std::size_t(1) << 21)
    {
        for (const PointCloudPackagePoint& point : points)
            m_box.Include(point.x, point.y, point.z);
        const double side = std::max(
            {m_box.maxX - m_box.minX, m_box.maxY - m_box.minY, m_box.maxZ - m_box.minZ, 0.001});
        m_cubesPerMetre = (1 << FinestLevel) / side;
    }

    /// Gives the coarsest level at which the point is the first of its cube.
    int Add(const PointCloudPackagePoint& point)
    {
        const auto x = std::uint32_t((point.x - m_box.minX) * m_cubesPerMetre),
                   y = std::uint32_t((point.y - m_box.minY) * m_cubesPerMetre),
                   z = std::uint32_t((point.z - m_box.minZ) * m_cubesPerMetre);
        const auto bit = [&](int level) {
            const int shift = FinestLevel - level;
            const std::uint32_t hash =
                ((x >> shift) * 2146121005u + (y >> shift)) * 2221713035u + (z >> shift);
            return m_bits[(hash + level) * 2654435769u >> 11];
        };
        int level = 0;
        while (level < FinestLevel && bit(level))
            ++level;
        for (int finer = level; finer < FinestLevel; ++finer)
            bit(finer) = true;
        return level;
    }

private:
    JqDomain::PointCloudBounds m_box = JqDomain::PointCloudBounds::Empty();
    double m_cubesPerMetre;
    std::vector<bool> m_bits;
};

} // namespace

std::vector<std::uint32_t> EvenOrder(std::span<const PointCloudPackagePoint> points,
                                     std::uint32_t seed)
{
    std::vector<std::uint32_t> order(points.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::shuffle(order, std::mt19937(seed));

    OccupiedCubes cubes(points);
    std::array<std::vector<std::uint32_t>, FinestLevel + 1> byLevel;
    for (const std::uint32_t index : order)
        byLevel[cubes.Add(points[index])].push_back(index);
    order.clear();
    for (const auto& level : byLevel)
        order.insert(order.end(), level.begin(), level.end());
    return order;
}

double CrowdingFromAbove(std::span<const PointCloudPackagePoint> points,
                         std::span<const std::uint32_t> evenOrder)
{
    const auto some = evenOrder.first((evenOrder.size() + 3) / 4);
    JqDomain::PointCloudBounds box = JqDomain::PointCloudBounds::Empty();
    for (const std::uint32_t index : some)
        box.Include(points[index].x, points[index].y, points[index].z);
    const double ground = (box.maxX - box.minX) * (box.maxY - box.minY);
    const double side = std::max(2 * std::sqrt(ground / double(some.size())), 0.001);

    using Cube = std::array<std::int64_t, 3>;
    std::vector<Cube> cubes;
    for (const std::uint32_t index : some)
        cubes.push_back({std::int64_t((points[index].x - box.minX) / side),
                         std::int64_t((points[index].y - box.minY) / side),
                         std::int64_t((points[index].z - box.minZ) / side)});
    std::ranges::sort(cubes);
    cubes.erase(std::unique(cubes.begin(), cubes.end()), cubes.end());

    // Each cube gets as many points. So a column of them lacks points by the mean column's height,
    // divided by its own.
    double columns = 0, inverseHeights = 0;
    for (auto column = cubes.begin(); column != cubes.end();) {
        const auto next = std::find_if(column, cubes.end(), [&](const Cube& cube) {
            return cube[0] != (*column)[0] || cube[1] != (*column)[1];
        });
        ++columns;
        inverseHeights += 1.0 / double(next - column);
        column = next;
    }
    return columns > 0 ? double(cubes.size()) / columns * inverseHeights / columns : 1;
}

} // namespace JqAlgorithm
