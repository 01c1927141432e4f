#include "pointcloud/PointCloudPackageProcessor.h"

#include "GuardInPlace.h"
#include "pointcloud/JlasBlockSource.h"
#include "pointcloud/LasSources.h"
#include "pointcloud/ProfileBand.h"
#include "pointcloud/ResultMemory.h"

namespace DeVozIO {

using namespace JqDomain;
using Stage = PointCloudPackageProgress::Stage;

namespace {

struct ProfileRun {
    const JqAlgorithm::ProfileBand band;
    const PointCloudPackageProgressCallback& progress;
    const JqShared::CancelCallback& canceled;
    PointCloudProfileResult& result;
    ResultMemory<PointCloudProfilePoint> memory;

    void ThrowIfCanceled() const { JqShared::ThrowIfCanceled(canceled, ProfileCanceledText); }

    void Keep(const JlasPointRecord& point)
    {
        memory.MakeRoom(result.points, 1);
        AppendProfilePoint(band, point, result.points);
    }

    void ReadPackage(const std::string& path);
    void ReadLasFiles(const std::vector<std::string>& paths);
};

void ProfileRun::ReadPackage(const std::string& path)
{
    const JlasBlockSource source(path);
    ThrowIfCanceled();
    const auto blocks =
        source.Select(0, [&](const auto& box) { return band.MayTouch(box.Range()); });
    result.skippedBlocks = source.Package().index.size() - blocks.size();
    std::uint64_t certain = 0;
    for (const JlasIndexEntry* block : blocks)
        certain += band.Contains(block->bounds.Range()) ? block->pointCount : 0;
    memory.RequireRoom(certain);

    source.Read(blocks, JlasBlockSource::Caching::On,
                [&](std::size_t done, std::span<const JlasPointRecord> points) {
                    ThrowIfCanceled();
                    for (const JlasPointRecord& point : points)
                        if (band.Contains(point.x, point.y))
                            Keep(point);
                    result.inspectedPoints += points.size();
                    ReportProgress(progress, Stage::Querying, int(100 * (done + 1) / blocks.size()),
                                   "正在读取剖面相交的最细层原始点块...", done + 1, blocks.size());
                });
}

void ProfileRun::ReadLasFiles(const std::vector<std::string>& paths)
{
    // Every file is read: where its points lie, its header only claims.
    std::uint64_t total = 0;
    for (const std::string& path : paths)
        total += ScanPackageSource(path).record.pointCount;
    ReportProgress(progress, Stage::Profiling, 1, "正在读取 LAS/LAZ 原始点...", 0, total);

    std::uint64_t& inspected = result.inspectedPoints;
    for (std::size_t source = 0; source < paths.size(); ++source) {
        PointCloudBounds extent = PointCloudBounds::Empty();
        StreamLasBlocks(CleanCloudPath(paths[source]), [&](const Las::PointBlock& block) {
            ThrowIfCanceled();
            for (std::size_t i = 0, size = block.Size(); i < size; ++i) {
                const double x = block.X(i), y = block.Y(i);
                extent.Include(x, y, 0);
                if (band.Contains(x, y))
                    Keep(RecordOf(block, i, source));
                if (++inspected % 1'000'000 == 0)
                    ReportProgress(
                        progress, Stage::Profiling,
                        1 + int(98 * double(inspected) / double(std::max(total, inspected))),
                        "正在提取断面带内全部原始点...", inspected, total);
            }
        });
        result.skippedSources += band.box.Misses(extent.Range());
    }
    Require(result.skippedSources < paths.size(), "断面带没有与任何 LAS/LAZ 点云相交。");
}

} // namespace

PointCloudProfileResult
PointCloudPackageProcessor::ExtractProfile(const PointCloudProfileRequest& request,
                                           PointCloudPackageProgressCallback progress,
                                           JqShared::CancelCallback canceled)
{
    PointCloudProfileResult result = JqAlgorithm::StartProfileResult(request);
    GuardInPlace(result, [&] {
        const std::string package = CleanCloudPath(request.packagePath);
        Require(package.empty() != request.lasFiles.empty(),
                "断面查询必须且只能指定一个 JLAS 或一组 LAS/LAZ。");
        ProfileRun run{JqAlgorithm::NormalizeProfileRequest(request), progress, canceled, result};
        if (package.empty())
            run.ReadLasFiles(request.lasFiles);
        else
            run.ReadPackage(package);

        result.keptPoints = result.points.size();
        result.message =
            QString(
                "点云断面提取完成：检查 %1 个原始点，断面带内保留 %2 个点；总宽度 %3 米，未进行抽稀。")
                .arg(result.inspectedPoints)
                .arg(result.keptPoints)
                .arg(request.totalWidth)
                .toStdString();
        ReportProgress(progress, Stage::Profiling, 100, result.message, result.inspectedPoints,
                       result.inspectedPoints);
    });
    return result;
}

} // namespace DeVozIO
