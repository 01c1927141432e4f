#include "pointcloud/EvenOrder.h"

#include <algorithm>
#include <array>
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

} // namespace JqAlgorithm
