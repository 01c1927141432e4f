#include "pointcloud/ScreenAreaSampler.h"

#include "SplitMix64.h"
#include "pointcloud/PackageLevelPlan.h"

#include <cmath>
#include <tuple>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

constexpr double FocusReach = 0.35;
constexpr std::uint64_t FocusWeight = 4;

} // namespace

bool ScreenAreaSampler::CellSample::operator<(const CellSample& other) const
{
    return std::tie(key, point.x, point.y, point.z) <
           std::tie(other.key, other.point.x, other.point.y, other.point.z);
}

ScreenAreaSampler::ScreenAreaSampler(const PointCloudPackageQueryRequest& request)
    : m_extent(request.clipExtent), m_room(std::max<std::uint64_t>(request.maxPoints, 1))
{
    while (std::uint64_t(m_columns * m_rows) > m_room) {
        m_columns = std::max(m_columns / 2, 1);
        m_rows = std::max(m_rows / 2, 1);
    }
    const auto isNear = [&](int index, int count, double focus) {
        return std::abs((index + 0.5) * 2 * m_extent / count - m_extent - focus) < FocusReach;
    };
    std::vector<std::uint64_t> weightUpTo = {0};
    for (int row = 0; row < m_rows; ++row) {
        for (int column = 0; column < m_columns; ++column) {
            const bool focused = isNear(column, m_columns, request.focusNdcX) &&
                                 isNear(row, m_rows, request.focusNdcY);
            weightUpTo.push_back(weightUpTo.back() + (focused ? FocusWeight : 1));
        }
    }

    // Each cell gets one point, and its share of the rest; the shares add up without remainder.
    m_cells.resize(m_columns * m_rows);
    const std::uint64_t rest = m_room - m_cells.size();
    const std::uint64_t total = weightUpTo.back();
    const auto shareUpTo = [&](std::size_t cell) {
        return rest / total * weightUpTo[cell] + rest % total * weightUpTo[cell] / total;
    };
    for (std::size_t cell = 0; cell < m_cells.size(); ++cell)
        m_cells[cell].quota = 1 + shareUpTo(cell + 1) - shareUpTo(cell);
}

std::uint64_t ScreenAreaSampler::KeyOf(std::uint64_t blockOffset, std::uint64_t indexInBlock)
{
    return SplitMix64(SplitMix64(indexInBlock) ^ blockOffset);
}

void ScreenAreaSampler::Offer(double ndcX, double ndcY, std::uint64_t key,
                              const PointCloudPackagePoint& point)
{
    const auto indexOf = [&](double ndc, int count) {
        return ClampedGridIndex((ndc + m_extent) / (2 * m_extent) * count, count);
    };
    auto& [samples, quota] = m_cells[indexOf(ndcY, m_rows) * m_columns + indexOf(ndcX, m_columns)];
    const CellSample sample{point, key};
    if (m_room > 0) {
        --m_room;
        samples.push_back(sample);
        return;
    }
    if (!m_quotasHold)
        EnforceQuotas();
    if (samples.size() == quota) {
        if (!(sample < samples.front()))
            return;
        std::pop_heap(samples.begin(), samples.end());
        samples.pop_back();
    }
    samples.push_back(sample);
    std::push_heap(samples.begin(), samples.end());
}

void ScreenAreaSampler::EnforceQuotas()
{
    for (auto& [samples, quota] : m_cells) {
        if (samples.size() > quota) {
            std::nth_element(samples.begin(), samples.begin() + quota, samples.end());
            samples.resize(quota);
            samples.shrink_to_fit();
        }
        std::make_heap(samples.begin(), samples.end());
    }
    m_quotasHold = true;
}

std::vector<PointCloudPackagePoint> ScreenAreaSampler::Points() const
{
    std::size_t count = 0;
    for (const ScreenCell& cell : m_cells)
        count += cell.samples.size();
    std::vector<PointCloudPackagePoint> points;
    points.reserve(count);
    for (const ScreenCell& cell : m_cells)
        for (const CellSample& sample : cell.samples)
            points.push_back(sample.point);
    return points;
}

} // namespace JqAlgorithm
