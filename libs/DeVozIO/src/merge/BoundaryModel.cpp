#include "merge/PointCloudMergeProcessor.h"

#include "gnss/GpsTime.h"
#include "merge/LasGpsTimes.h"
#include "merge/MergeCommon.h"
#include "merge/SeamNetwork.h"
#include "pointcloud/DirectLasLodStore.h"
#include "text/Utf8.h"
#include "trajectory/SbetReader.h"

#include <set>

namespace DeVozIO {
namespace {

using namespace JqAlgorithm;
using namespace JqDomain;

/// That of the first.
Las::SpatialReference CheckedCloudSystem(const std::vector<PointCloudMergeSource>& sources)
{
    Accept(sources.size() >= 2, "分界多边形计算至少需要两个已匹配来源。");
    std::set<std::string> ids;
    std::vector<Las::SpatialReference> systems;
    for (const PointCloudMergeSource& source : sources) {
        Accept(!source.sourceId.empty() && ids.insert(source.sourceId).second,
               "点云来源编号为空或重复。");
        Accept(!source.sbetPaths.empty(),
               "点云来源缺少已匹配的 SBET 航迹：" + ToQString(source.sourceId));
        systems.push_back(Las::ReadSpatialReference(Las::ReadHeader(source.pointCloudPath)));
        Accept(!systems.back().IsEmpty(),
               "点云缺少可识别坐标系，无法投影航迹：" + ToQString(source.sourceId));
        Accept(systems.back().IsSame(systems.front()),
               "点云的坐标系与其他架次不同，无法合并：" + ToQString(source.sourceId));
    }
    return systems.front();
}

/// With lines, direction and time. `clouds` are records with a `sourceId` and a `pointCloudPath`.
std::vector<SourceCoverage> RecordedLines(std::vector<SourceTrajectory> trajectories,
                                          const auto& clouds,
                                          const JqShared::CancelCallback& canceled)
{
    std::vector<GpsTimeRange> times;
    for (std::size_t i = 0; i < trajectories.size(); ++i) {
        times.push_back(ReadLasGpsTimeRange(clouds[i].pointCloudPath, canceled));
        CutToLasTime(trajectories[i], times[i]);
        JqShared::ThrowIfCanceled(canceled);
    }
    std::vector<SourceCoverage> coverages;
    for (SurveyLines& lines : ExtractSurveyLines(trajectories, canceled)) {
        const std::size_t i = coverages.size();
        FilterLinesByLasTime(lines, times[i], clouds[i].sourceId);
        coverages.push_back({.lines = lines,
                             .direction = EstimateSourceDirection(lines),
                             .time = times[i].start > 0 ? Gnss::GpsEpochSeconds + times[i].start
                                                        : trajectories[i].acquisitionTime,
                             .sourceId = clouds[i].sourceId});
    }
    return coverages;
}

/// A scan width of 0 is an unknown one. The area may stay empty.
void CoverLines(SourceCoverage& source, double scanWidth)
{
    const double spacing = EstimateLineSpacing(source.lines, source.direction);
    source.radius = scanWidth > 0 ? 1.15 * scanWidth : RadiusPerLineSpacing * spacing;
    Require(std::isfinite(source.radius), "无法根据点云与航迹估算有效扫描宽度。");
    source.area = BuildSurveyLineCoverage(source.lines, source.direction, spacing, source.radius);
}

PointCloudMergeTrajectoryPolyline PolylineOf(const Track& track, const std::string& sourceId)
{
    PointCloudMergeTrajectoryPolyline polyline{sourceId};
    for (const TrackPoint& point : track)
        polyline.points.push_back({point.at.east, point.at.north, point.time});
    return polyline;
}

SourceTrajectory TrajectoryOf(const PointCloudMergeBoundaryPolygon& source,
                              const PointCloudMergeBoundaryModel& model)
{
    SourceTrajectory trajectory{.acquisitionTime = source.acquisitionTime};
    for (const auto& polyline : model.trajectoryPolylines) {
        if (polyline.sourceId != source.sourceId || polyline.points.empty())
            continue;
        Track& track = trajectory.tracks.emplace_back();
        for (const CoordinatePoint& point : polyline.points)
            track.push_back({point.z, {point.x, point.y}});
        if (trajectory.acquisitionTime == 0)
            trajectory.acquisitionTime = track.front().time;
    }
    return trajectory;
}

double ScanWidthOf(std::size_t source, const SourceTrajectory& trajectory,
                   const std::vector<PointCloudPackagePoint>& overview)
{
    EastNorthLine flown, scanned;
    for (const Track& track : trajectory.tracks)
        std::ranges::transform(track, std::back_inserter(flown), &TrackPoint::at);
    for (const PointCloudPackagePoint& point : overview)
        if (point.sourceIndex == source)
            scanned.push_back({point.x, point.y});
    return MeasureScanWidth(std::move(flown), scanned);
}

} // namespace

PointCloudMergeBoundaryModel
PointCloudMergeProcessor::ComputeBoundaryModel(const std::vector<PointCloudMergeSource>& sources,
                                               const JqShared::CancelCallback& canceled)
{
    PointCloudMergeBoundaryModel model;
    GuardInPlace(model, {.failurePrefix = "分界多边形计算失败："}, [&] {
        const SbetToCloudTransform transform(CheckedCloudSystem(sources));
        std::vector<SourceTrajectory> trajectories;
        for (const PointCloudMergeSource& source : sources)
            trajectories.push_back(LoadSourceTrajectory(source.sbetPaths, transform, canceled));
        auto coverages = RecordedLines(trajectories, sources, canceled);
        for (std::size_t i = 0; i < sources.size(); ++i) {
            JqShared::ThrowIfCanceled(canceled);
            CoverLines(coverages[i], 0);
            if (!coverages[i].area)
                coverages[i].area =
                    BuildTrackBufferCoverage(trajectories[i].tracks, coverages[i].radius);
            Require(coverages[i].area, "来源缺少可用航迹点，无法建立覆盖多边形。");
        }
        const auto polygons = ComputeGeneralizedBoundaries(coverages, canceled);
        for (std::size_t i = 0; i < sources.size(); ++i) {
            model.boundaryPolygons.push_back({sources[i].sourceId, sources[i].pointCloudPath,
                                              coverages[i].time, PolygonToRing(polygons[i])});
            for (const Track& track : trajectories[i].tracks)
                model.trajectoryPolylines.push_back(PolylineOf(track, sources[i].sourceId));
        }
        model.message = QString("已为 %1 个来源生成分界多边形和 %2 条航迹折线。")
                            .arg(sources.size())
                            .arg(model.trajectoryPolylines.size())
                            .toStdString();
    });
    return model;
}

PointCloudMergeBoundaryModel PointCloudMergeProcessor::RebuildCoverageWithScanWidth(
    PointCloudMergeBoundaryModel model, const DirectLasLodStore& store,
    PointCloudMergeProgressCallback progress, JqShared::CancelCallback canceled)
{
    const MergeWatch watch{std::move(progress), std::move(canceled)};
    auto& sources = model.boundaryPolygons;
    watch.Report(2, 0, "开始按真实扫描宽度重建分界多边形...");
    if (store.PointCount() == 0 || sources.empty()) {
        watch.Report(2, 100, "无需重建分界多边形。");
        return model;
    }
    std::vector<SourceTrajectory> trajectories;
    for (const auto& source : sources)
        trajectories.push_back(TrajectoryOf(source, model));
    watch.Report(2, 15, "已整理各来源航迹，正在读取点云概览...");
    const auto overview = store.QueryOverview(300000).points;
    if (overview.empty()) {
        watch.Report(2, 100, "点云概览为空，保留初次分区。");
        return model;
    }
    watch.Report(2, 30, "已读取点云概览，正在筛选有效测线...");
    auto coverages = RecordedLines(trajectories, sources, watch.canceled);
    watch.Report(2, 45, "有效测线筛选完成，正在量测扫描宽度...");
    for (std::size_t i = 0; i < sources.size(); ++i) {
        JqShared::ThrowIfCanceled(watch.canceled);
        CoverLines(coverages[i], ScanWidthOf(i, trajectories[i], overview));
        if (!coverages[i].area)
            coverages[i].area = RingToPolygon(sources[i].ring);
        watch.Report(2, 45 + 30 * (i + 1) / sources.size(), "正在按各来源扫描宽度建立基础覆盖...");
    }
    watch.Report(2, 80, "正在建立全局共享接边线网...");
    for (std::size_t i = 0;
         const Shape& polygon : ComputeGeneralizedBoundaries(coverages, watch.canceled))
        sources[i++].ring = PolygonToRing(polygon);
    watch.Report(2, 100, "真实扫描宽度分界多边形重建完成。");
    return model;
}

} // namespace DeVozIO
