#include "flightlayers/FlightLayerAnalysisProcessor.h"

#include "GuardInPlace.h"
#include "flightlayers/FlightLayerWatch.h"
#include "flightlayers/StripIdentification.h"
#include "flightlayers/StripRigidNetwork.h"
#include "pointcloud/LasSources.h"
#include "pointcloud/PointCloudPackageProcessor.h"
#include "pointcloud/ProfileBand.h"

#include <QString>

namespace DeVozIO {
namespace {

using namespace JqAlgorithm;
using namespace JqDomain;

constexpr auto Profiling = FlightLayerAnalysisStage::PreparePreview;

ProfileBand BandOf(const FlightLayerProfileSelection& line)
{
    Require(line.totalWidth >= 0.01 && line.totalWidth <= 100,
            "剖面总宽度必须在 0.01 至 100 米之间。");
    const double length = std::hypot(line.endX - line.startX, line.endY - line.startY);
    Require(std::isfinite(length) && length >= 0.01, "剖面起点和终点距离过近。");
    return NormalizeProfileRequest(
        {line.startX, line.startY, line.endX, line.endY, line.totalWidth});
}

std::vector<Track> SegmentsOf(const FlightLayerAnalysisResult& analysis)
{
    std::vector<Track> segments(analysis.trackSegments.size());
    for (const FlightLayerTrackPoint& point : analysis.trackPoints)
        segments[point.segmentIndex].push_back({point.gpsTime, {point.x, point.y}});
    return segments;
}

struct StripProfile {
    void Keep(const Las::Xyz& point, double gpsTime)
    {
        const auto [x, y, z] = point;
        const int strip =
            FindStripOfPoint(UnwrapGpsTime(gpsTime, analysis.strips.front().startGpsTime), {x, y},
                             analysis.strips, segments);
        const auto correction = StripCorrectionForPoint(analysis.rigidNetwork, strip, x, y);
        result.points.push_back({.distance = band.Along(x, y),
                                 .z = z,
                                 .correctedZ = z + correction.value_or(0),
                                 .stripIndex = strip,
                                 .corrected = correction.has_value()});
        ++result.keptPoints;
    }

    void ReadPackage(const PointCloudPackageInfo& package)
    {
        const PointCloudPackageQueryRequest query{
            .packagePath = package.path,
            .finestLevelOnly = true,
            .pointFilter = [&](double x, double y) { return band.Contains(x, y); }};
        const auto found = Succeeded(PointCloudPackageProcessor::Query(
            query.Over(band.box), watch.Within(Profiling, 0, 100), watch.canceled));
        result.inspectedPoints = found.inspectedPoints;
        result.skippedSources = found.skippedBlocks;
        for (const PointCloudPackagePoint& point : found.points)
            if (point.hasGpsTime)
                Keep({point.x, point.y, point.z}, point.gpsTime);
    }

    void ReadTiles()
    {
        // Every tile is read: where its points lie, its header only claims.
        watch.Report({Profiling, 1, "正在定位与剖面带相交的原始点云瓦片..."});
        std::vector<JlasSourceRecord> tiles;
        std::uint64_t total = 0;
        for (const std::string& path : analysis.lasFiles) {
            watch.Poll();
            total += tiles.emplace_back(ScanPackageSource(path).record).pointCount;
        }
        for (const JlasSourceRecord& tile : tiles) {
            auto extent = PointCloudBounds::Empty();
            StreamLasBlocks(tile.path, [&](const Las::PointBlock& block) {
                watch.Poll();
                for (std::size_t i = 0; i < block.Size(); ++i) {
                    const double x = block.X(i), y = block.Y(i);
                    extent.Include(x, y, 0);
                    if (band.Contains(x, y))
                        Keep(block.Position(i), block.GpsTime(i));
                }
                result.inspectedPoints += block.Size();
                watch.Report({Profiling, int(5 + 90 * result.inspectedPoints / total),
                              "正在从原始点云提取剖面带内全部点...", result.inspectedPoints, total,
                              result.keptPoints});
            });
            result.skippedSources += band.box.Misses(extent.Range());
        }
        Require(result.skippedSources < tiles.size(), "剖面带没有与任何点云瓦片相交。");
    }

    const FlightLayerAnalysisResult& analysis;
    const FlightLayerWatch& watch;
    const ProfileBand band;
    FlightLayerProfileExtractionResult& result;
    const std::vector<Track> segments = SegmentsOf(analysis);
};

} // namespace

FlightLayerProfileExtractionResult FlightLayerAnalysisProcessor::ExtractProfile(
    const FlightLayerAnalysisResult& analysis, const FlightLayerProfileSelection& selection,
    FlightLayerProgressCallback progress, JqShared::CancelCallback canceled) const
{
    const FlightLayerWatch watch{std::move(progress), std::move(canceled)};
    FlightLayerProfileExtractionResult result{.selection = selection};
    GuardInPlace(result, {.canceled = "二维剖面提取已取消。"}, [&] {
        Require(analysis.success && !(analysis.lasFiles.empty() && analysis.jlasPath.empty()),
                "请先完成单架次分析，再绘制二维剖面。");
        Require(!analysis.strips.empty(), "分析结果没有可用于点云归属的航带时间范围。");
        StripProfile profile{analysis, watch, BandOf(result.selection), result};
        const auto package = PointCloudPackageProcessor::InspectPackage(analysis.jlasPath);
        package.valid ? profile.ReadPackage(package) : profile.ReadTiles();
        result.message = (QString(package.valid ? "二维剖面提取完成：通过 JLAS 最细层索引检查 "
                                                : "二维剖面提取完成：检查 ") +
                          QString("%1 个原始点，带宽内保留 %2 个点；总宽度 %3 米，未进行抽稀。")
                              .arg(result.inspectedPoints)
                              .arg(result.keptPoints)
                              .arg(result.selection.totalWidth))
                             .toStdString();
        watch.Report({Profiling, 100, result.message, result.inspectedPoints,
                      result.inspectedPoints, result.keptPoints});
    });
    return result;
}

} // namespace DeVozIO
