#include "pointcloud/PointCloudPackageProcessor.h"

#include "GuardInPlace.h"
#include "pointcloud/JlasBlockSource.h"
#include "pointcloud/LasSources.h"
#include "pointcloud/PointViewVolume.h"
#include "pointcloud/ResultMemory.h"
#include "pointcloud/ScreenAreaSampler.h"

namespace DeVozIO {

using namespace JqDomain;
using JqAlgorithm::PointViewVolume;
using JqAlgorithm::ScreenAreaSampler;

namespace {

constexpr std::size_t PointsBetweenPolls = 4096;

/// Ends the reading of blocks once a view has its points.
struct BudgetReached {};

/// How much of the block's rectangle the range covers; 1 for a block without area.
double CoveredFraction(const MapExtent& block, const MapExtent& range)
{
    const MapExtent both = block.Intersected(range);
    const double fraction = both.Height() / block.Height() * (both.Width() / block.Width());
    return fraction >= 0 && fraction < 1 ? fraction : 1;
}

class PackageQuery {
public:
    PackageQuery(const PointCloudPackageQueryRequest& request,
                 const PointCloudPackageProgressCallback& progress,
                 const JqShared::CancelCallback& canceled)
        : m_request(request), m_progress(progress), m_canceled(canceled),
          m_source(CleanCloudPath(request.packagePath)), m_volume(PointViewVolume::Of(request))
    {
        Require(request.maxX >= request.minX && request.maxY >= request.minY,
                "JLAS 查询范围无效。");
    }

    void QueryLevel(PointCloudPackageQueryResult& result) const;
    PointCloudPackageQueryResult QueryScreenAreas() const;

private:
    using Entries = JlasBlockSource::Entries;

    void ThrowIfCanceled() const { JqShared::ThrowIfCanceled(m_canceled, "JLAS 空间查询已取消。"); }

    Entries BlocksInView(int level) const
    {
        return m_source.Select(level, [&](const auto& box) { return m_volume.MayTouch(box); });
    }

    std::uint64_t EstimatePointCount(const Entries& blocks) const;
    std::uint64_t CertainPointCount(const Entries& blocks) const;
    int ChooseLevel() const;

    /// Calls `visit(entry, index, record)` for each point of the blocks that is asked for.
    void VisitPoints(const Entries& blocks, JlasBlockSource::Caching caching, const char* activity,
                     std::uint64_t& inspected, const auto& visit) const
    {
        ThrowIfCanceled();
        m_source.Read(
            blocks, caching, [&](std::size_t done, std::span<const JlasPointRecord> points) {
                for (std::size_t i = 0; i < points.size(); ++i) {
                    if (i % PointsBetweenPolls == 0)
                        ThrowIfCanceled();
                    ++inspected;
                    if (m_volume.Contains(points[i].x, points[i].y, points[i].z) &&
                        (!m_request.pointFilter || m_request.pointFilter(points[i].x, points[i].y)))
                        visit(*blocks[done], i, points[i]);
                }
                ReportProgress(m_progress, PointCloudPackageProgress::Querying,
                               int(100 * (done + 1) / blocks.size()), activity, done + 1,
                               blocks.size());
            });
    }

    const PointCloudPackageQueryRequest& m_request;
    const PointCloudPackageProgressCallback& m_progress;
    const JqShared::CancelCallback& m_canceled;
    const JlasBlockSource m_source;
    const PointViewVolume m_volume;
};

std::uint64_t PackageQuery::EstimatePointCount(const Entries& blocks) const
{
    std::uint64_t count = 0;
    for (const JlasIndexEntry* block : blocks) {
        const double fraction = CoveredFraction(block->bounds.Range(), m_request.Range());
        count += std::uint64_t(std::ceil(double(block->pointCount) * fraction));
    }
    return count;
}

std::uint64_t PackageQuery::CertainPointCount(const Entries& blocks) const
{
    std::uint64_t count = 0;
    for (const JlasIndexEntry* block : blocks)
        count += m_volume.Contains(block->bounds) ? block->pointCount : 0;
    return count;
}

int PackageQuery::ChooseLevel() const
{
    if (m_request.finestLevelOnly)
        return 0;
    if (m_request.level >= 0)
        return m_request.level;
    const auto& levels = m_source.Package().info.levels;
    const std::uint64_t budget = std::max<std::uint64_t>(m_request.maxPoints, 1);
    for (const JlasLevelRecord& record : levels)
        if (EstimatePointCount(BlocksInView(record.level)) <= budget)
            return record.level;
    return int(levels.size()) - 1;
}

void PackageQuery::QueryLevel(PointCloudPackageQueryResult& result) const
{
    const int level = ChooseLevel();
    Require(level >= 0 && level < std::ssize(m_source.Package().info.levels),
            "JLAS 查询层级超出有效范围。");
    const Entries blocks = BlocksInView(level);
    result.level = level;
    result.skippedBlocks = m_source.Package().index.size() - blocks.size();

    // A budget cuts a camera's view short, and thins a plain range.
    const bool hasBudget = m_request.maxPoints > 0 && !m_request.finestLevelOnly;
    const std::uint64_t most =
        hasBudget && m_request.useViewFrustum ? m_request.maxPoints : UINT64_MAX;
    const std::uint64_t estimate = EstimatePointCount(blocks);
    const bool thins = hasBudget && !m_request.useViewFrustum && estimate > m_request.maxPoints;
    const std::uint64_t stride = thins ? (estimate - 1) / m_request.maxPoints + 1 : 1;

    ResultMemory<PointCloudPackagePoint> memory;
    if (!m_request.pointFilter)
        memory.RequireRoom(std::min(most, CertainPointCount(blocks) / stride));
    auto& points = result.points;
    points.reserve(std::min<std::uint64_t>({most, estimate / stride + 1, 2'000'000}));
    std::uint64_t toPass = 0;
    try {
        VisitPoints(blocks, JlasBlockSource::Caching::On,
                    m_request.finestLevelOnly ? "正在读取剖面相交的最细层原始点块..."
                                              : "正在按视图范围读取 JLAS 金字塔块...",
                    result.inspectedPoints,
                    [&](const JlasIndexEntry&, std::size_t, const JlasPointRecord& record) {
                        if (points.size() == most)
                            throw BudgetReached();
                        if (toPass-- > 0)
                            return;
                        toPass = stride - 1;
                        memory.MakeRoom(points, 1);
                        points.push_back(record.Decoded());
                    });
        result.message = QString("JLAS 查询完成：层级 %1，检查 %2 个点，返回 %3 个点。")
                             .arg(level)
                             .arg(result.inspectedPoints)
                             .arg(points.size())
                             .toStdString();
    } catch (const BudgetReached&) {
        result.truncated = true;
    }
}

PointCloudPackageQueryResult PackageQuery::QueryScreenAreas() const
{
    const Entries blocks = BlocksInView(0);
    const Entries inRange =
        m_source.Select(0, [&](const auto& box) { return !m_request.Range().Misses(box.Range()); });
    PointCloudPackageQueryResult result{.level = 0,
                                        .skippedBlocks = inRange.size() - blocks.size()};

    // The sampler and the result each hold the points.
    ResultMemory<PointCloudPackagePoint>().RequireRoom(
        2 * std::min(m_request.maxPoints, EstimatePointCount(blocks)));
    ScreenAreaSampler sampler(m_request);
    // A whole view of the finest level would push everything else out of the cache.
    VisitPoints(blocks, JlasBlockSource::Caching::Off, "正在按屏幕区域补入近处原始点...",
                result.inspectedPoints,
                [&](const JlasIndexEntry& block, std::size_t i, const JlasPointRecord& record) {
                    const auto clip = m_volume.Project(record.x, record.y, record.z);
                    sampler.Offer(clip.x / clip.w, clip.y / clip.w,
                                  ScreenAreaSampler::KeyOf(block.blockOffset, i), record.Decoded());
                });
    result.points = sampler.Points();
    result.message = QString("JLAS 分区显示：检查 %1 点，返回 %2 点，跳过 %3 块。")
                         .arg(result.inspectedPoints)
                         .arg(result.points.size())
                         .arg(result.skippedBlocks)
                         .toStdString();
    return result;
}

} // namespace

PointCloudPackageQueryResult
PointCloudPackageProcessor::Query(const PointCloudPackageQueryRequest& request,
                                  PointCloudPackageProgressCallback progress,
                                  JqShared::CancelCallback canceled)
{
    PointCloudPackageQueryResult result;
    GuardInPlace(result, [&] {
        const PackageQuery query(request, progress, canceled);
        if (request.useViewFrustum && !request.finestLevelOnly && request.level < 0)
            result = query.QueryScreenAreas();
        else
            query.QueryLevel(result);
    });
    return result;
}

} // namespace DeVozIO
