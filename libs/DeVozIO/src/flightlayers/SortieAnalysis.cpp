#include "flightlayers/FlightLayerAnalysisProcessor.h"

#include "GuardInPlace.h"
#include "flightlayers/FlightLayerWatch.h"
#include "flightlayers/OverlapDiagnosis.h"
#include "flightlayers/SortieFiles.h"
#include "flightlayers/StripIdentification.h"
#include "flightlayers/StripRigidNetwork.h"
#include "flightlayers/StripSampler.h"
#include "flightlayers/TrackSegments.h"
#include "gnss/GpsTime.h"
#include "pointcloud/LasSources.h"
#include "pointcloud/PointCloudPackageProcessor.h"
#include "text/Utf8.h"

#include <QDir>
#include <QRegularExpression>

namespace DeVozIO {
namespace {

using namespace JqAlgorithm;
using namespace JqDomain;
using JqDomain::Gnss::GpsMinusUtcSeconds;
using Stage = FlightLayerAnalysisStage;

bool IsFile(const std::string& path)
{
    return QFileInfo(ToQString(path)).isFile();
}

std::string SortieCachePackagePath(const FlightLayerAnalysisRequest& request)
{
    const QString name =
        ToQString(request.sortieId).trimmed().replace(QRegularExpression(R"([\\/:*?"<>|]+)"), "_");
    return QDir(ToQString(CleanCloudPath(request.projectPath)))
        .filePath(QString("JqCache/PointCloud/%1.jlas").arg(name.isEmpty() ? "单架次点云" : name))
        .toStdString();
}

std::vector<FlightLayerTrackPoint> DisplayTrack(const std::vector<Track>& segments,
                                                const std::vector<FlightLayerStrip>& strips)
{
    std::size_t count = 0, seen = 0;
    for (const Track& track : segments)
        count += track.size();
    std::vector<FlightLayerTrackPoint> points;
    for (int segment = 0; segment < std::ssize(segments); ++segment) {
        std::vector<FlightLayerStrip> own = strips;
        std::erase_if(own,
                      [&](const FlightLayerStrip& strip) { return strip.segmentIndex != segment; });
        for (const TrackPoint& point : segments[segment])
            if (seen++ % ((count + 99999) / 100000) == 0)
                points.push_back({point.time, point.at.east, point.at.north, point.height,
                                  FindStripByTime(point.time, own), segment});
    }
    return points;
}

class SortieAnalysis {
public:
    SortieAnalysis(const FlightLayerAnalysisRequest& request, const ResourceProbe& probe,
                   const FlightLayerWatch& watch, FlightLayerAnalysisResult& result)
        : m_request(request), m_probe(probe), m_watch(watch), m_result(result)
    {
    }

    void Run()
    {
        m_watch.Report({Stage::CheckInput, 1, "正在检查单架次点云、航迹和资源预算..."});
        m_watch.Poll();
        m_result.resources = Snapshot();
        CheckRequest();
        m_request.jlasPath.empty() ? DescribeTiles() : DescribePackage();
        m_watch.Report({Stage::IdentifyStrips, 8, "正在读取、投影并识别单架次航带..."});
        m_result.navigationAccuracy = SummarizeSmrmsg(m_request.smrmsgFiles, m_watch.canceled);
        FindStrips(ReadTrackPieces());
        OpenPackage();
        const auto comparisons = CompareStrips(SamplePoints());
        Conclude();
        m_watch.Report({Stage::PreparePreview, 94, "正在生成三维残差与安全改正预览..."});
        AttachPreviewResiduals(m_result.previewPoints, comparisons, m_result.rigidNetwork,
                               m_result.gridSize);
        Snapshot();
        m_result.message =
            QString(
                "单架次分层分析完成：识别 %1 条航带，形成 %2 组航带重叠候选，分析 %3 个抽样点。")
                .arg(m_result.strips.size())
                .arg(m_result.overlapPairs.size())
                .arg(m_result.sampledPoints)
                .toStdString();
        m_watch.Report({Stage::PreparePreview, 100, m_result.message, m_result.totalPoints,
                        m_result.totalPoints, m_result.sampledPoints});
    }

private:
    void Warn(const QString& text) { m_result.warnings.push_back(text.toStdString()); }

    JqShared::SystemResourceSnapshot Snapshot()
    {
        const auto now = m_probe();
        m_result.peakWorkingSetBytes = std::max(m_result.peakWorkingSetBytes, now.workingSetBytes);
        return now;
    }

    void CheckRequest()
    {
        auto& tiles = m_result.lasFiles;
        if (tiles.empty() && IsFile(m_request.lasPath))
            tiles.push_back(m_request.lasPath);
        for (std::string& path : tiles) {
            path = AbsoluteCloudPath(path);
            Require(IsFile(path), "点云瓦片不存在：" + path);
        }
        Require(!tiles.empty(), "所选架次没有可分析的 LAS/LAZ 点云瓦片。");
        m_result.firstTile = tiles.front();
        Require(!m_request.sbetFiles.empty(), "请至少选择一个 _sbet.out 航迹文件。");
        for (const std::string& path : m_request.smrmsgFiles)
            Require(IsFile(path) && QFileInfo(ToQString(path)).size() > 0,
                    "SMRMSG 文件不存在或为空：" + AbsoluteCloudPath(path));
        Require(m_request.gridSize >= 1 && m_request.gridSize <= 50,
                "分析网格大小必须在 1 至 50 米之间。");
    }

    void DescribePackage()
    {
        m_package = PointCloudPackageProcessor::InspectPackage(m_request.jlasPath);
        Require(m_package.valid, m_package.message.empty() ? "工作台已加载的 JLAS 点云集合无效。"
                                                           : m_package.message);
        m_system = Las::SpatialReference(m_package.coordinateReference);
        Require(!m_system.IsEmpty(), "目录 JLAS 缺少投影坐标系。");
        Require(m_system.IsValid(), "目录 JLAS 的投影坐标系无效。");
        for (const JlasSourceRecord& source : m_package.sources)
            m_result.totalPoints += source.pointCount;
        m_ground = m_package.Bounds().Range();
        Warn("已复用目录 JLAS 元数据，未逐个读取候选 LAS 头信息。");
        if (const auto changed = MatchSources(m_package.sources, m_result.lasFiles).others;
            !changed.empty())
            Warn(
                QString(
                    "有 %1 个点云分块在建立 JLAS 之后新增或改动过，本次结果仍是旧点云的；请重新选择目录并重新建立 JLAS。")
                    .arg(changed.size()));
        SetBudget(
            std::ranges::max(m_package.sources, {}, &JlasSourceRecord::pointLength).pointLength,
            false);
    }

    void DescribeTiles()
    {
        std::vector<LasTileInfo> tiles;
        for (const std::string& path : m_result.lasFiles) {
            m_watch.Poll();
            const LasTileInfo& tile = tiles.emplace_back(ReadLasTileInfo(path));
            Require(tile.file.hasGpsTime, "点云瓦片不包含 GPS Time：" + path);
            Require(!tile.spatialReference.IsEmpty(), "点云瓦片缺少投影坐标系：" + path);
            Require(tile.spatialReference.IsSame(tiles.front().spatialReference),
                    "候选点云瓦片的坐标参考不一致。");
            m_result.totalPoints += tile.file.pointCount;
            m_ground = m_ground.United(ReadCloudExtent(path, m_watch.canceled).range);
        }
        m_system = tiles.front().spatialReference;
        SetBudget(tiles.front().file.pointLength,
                  std::ranges::any_of(tiles, &LasTileInfo::projectionConflict));
    }

    void SetBudget(unsigned pointRecordLength, bool wktPreferred)
    {
        m_result.coordinateReference = DescribeCoordinateReference(m_system, wktPreferred);
        m_result.budget =
            ComputeAnalysisBudget(m_result.resources, m_result.totalPoints, pointRecordLength);
        Require(m_result.budget.ok, m_result.budget.summary);
        if (wktPreferred)
            Warn("LAS 的 GeoTIFF/EPSG 标识与 WKT 投影参数冲突，本次分析已采用 WKT。");
    }

    std::vector<TrackSegmentGroup> ReadTrackPieces()
    {
        const auto files = SbetFilesByStart(m_request.sbetFiles);
        const SbetToCloudTransform transform(m_system);
        std::vector<TrackSegmentGroup> pieces;
        std::set<double> thresholds;
        for (int file = 0; file < std::ssize(files); ++file) {
            m_result.sbetFiles.push_back(files[file].second);
            const Track track = ReadAlignedTrack(files[file].second, files.front().first, transform,
                                                 m_watch.canceled);
            m_result.sampledTrackPositions += track.size();
            TrackSplit split = SplitTrackAtTimeGaps(track);
            thresholds.insert(split.gapThreshold);
            for (int part = 0; Track & segment : split.segments) {
                m_result.trackBreakCount += part > 0;
                pieces.push_back({std::move(segment), {file}, part++});
            }
        }
        m_result.minGapThreshold = *thresholds.begin();
        m_result.maxGapThreshold = *thresholds.rbegin();
        return pieces;
    }

    void FindStrips(std::vector<TrackSegmentGroup> pieces)
    {
        for (auto& [points, sourceFiles, sourcePart] : StitchTrackSegments(std::move(pieces))) {
            m_result.trackSegments.push_back({int(m_segments.size()), sourceFiles, sourcePart,
                                              points.front().time, points.back().time,
                                              points.size(), !m_segments.empty()});
            m_segments.push_back(std::move(points));
        }
        m_result.strips = IdentifyTrajectoryStrips(m_segments, m_ground);
        m_result.trackPoints = DisplayTrack(m_segments, m_result.strips);
        m_result.trajectorySummary =
            QString(
                "DJI L3 首阶段轨迹预处理：%1 个 SBET，抽样 %2 个轨迹位置，跨文件去重拼接后形成 %3 段，检测到 %4 个断裂，识别 %5 条逻辑航带。")
                .arg(m_result.sbetFiles.size())
                .arg(m_result.sampledTrackPositions)
                .arg(m_segments.size())
                .arg(m_result.trackBreakCount)
                .arg(m_result.strips.size())
                .toStdString();
        if (m_result.trackBreakCount > 0)
            Warn("SBET 内检测到时间断裂，已切成独立连续航迹段后再进行航带识别和点归属。");
    }

    void OpenPackage()
    {
        if (m_package.valid) {
            Warn("已直接复用选择目录时加载的 JLAS；本次分析不重新扫描全量 LAS/LAZ 建包。");
            m_watch.Report(
                {Stage::SamplePointCloud, 55, "已打开目录 JLAS，正在准备当前架次分析..."});
        } else {
            const auto built = Succeeded(PointCloudPackageProcessor::EnsurePackage(
                {m_result.lasFiles, SortieCachePackagePath(m_request),
                 m_request.temporaryDirectory},
                m_watch.Within(Stage::SamplePointCloud, 10, 45), m_watch.canceled));
            m_package = built.info;
            Warn(
                built.reused
                    ? "已复用该架次全部 LAS/LAZ 对应的现有 JLAS 点云集合包。"
                    : "已将该架次全部 LAS/LAZ 合并建立为一个 JLAS 点云集合包；后续三维显示和剖面共用此文件。");
        }
        m_result.jlasPath = m_package.path;
        m_result.bounds = m_package.Bounds();
    }

    std::vector<FlightLayerSample> SamplePoints()
    {
        const PointCloudPackageQueryRequest query{
            .packagePath = m_package.path,
            .maxPoints = std::max<std::uint64_t>(m_result.budget.sampleCap, 1)};
        const auto points =
            Succeeded(PointCloudPackageProcessor::Query(
                          query.Over(m_result.bounds.Range()),
                          m_watch.Within(Stage::SamplePointCloud, 55, 10), m_watch.canceled))
                .points;
        Require(!points.empty(), "JLAS 金字塔没有返回可分析点。");
        if (AreInUtc(m_segments, points))
            BringToGpsTime();
        StripSampler sampler({m_segments, points.size(), m_request.maxPreviewPoints}, m_result);
        for (std::size_t done = 1; done <= points.size() && !sampler.limits.stopped; ++done) {
            if (done % 4096 == 1)
                m_watch.Poll();
            sampler.Add(points[done - 1]);
            if (done % 250000 == 0 || done == points.size()) {
                const auto now = Snapshot();
                sampler.limits.FollowMemory(now, m_result, sampler.samples.size());
                m_watch.Report({Stage::SamplePointCloud, int(65 + 5 * done / points.size()),
                                "正在读取 JLAS 金字塔并按 GPS 时间归属航带...", done, points.size(),
                                sampler.samples.size(), now.workingSetBytes});
            }
        }
        m_result.autoDownscaleCount = sampler.limits.StepsTaken();
        m_result.sampledPoints = sampler.samples.size();
        SummarizeRecording();
        Require(!sampler.samples.empty(), "没有点云样本落入已识别航带的 GPS 时间范围。");
        m_watch.Report({Stage::BuildOverlap, 70, "正在建立航带重叠网格...", points.size(),
                        points.size(), m_result.sampledPoints});
        return std::move(sampler.samples);
    }

    void BringToGpsTime()
    {
        for (Track& track : m_segments)
            for (TrackPoint& point : track)
                point.time += GpsMinusUtcSeconds;
        for (FlightLayerTrackPoint& point : m_result.trackPoints)
            point.gpsTime += GpsMinusUtcSeconds;
        const auto move = [&](auto& stretches) {
            for (auto& stretch : stretches) {
                stretch.startGpsTime += GpsMinusUtcSeconds;
                stretch.endGpsTime += GpsMinusUtcSeconds;
            }
        };
        move(m_result.trackSegments);
        move(m_result.strips);
        Warn("SBET 航迹是 UTC 时间，比点云慢 18 秒；本次分析已换算到 GPS 时间。");
    }

    void SummarizeRecording()
    {
        m_result.l3Summary =
            QString(
                "DJI L3 点云只读质检：抽样检查 %1 点，回波字段异常 %2 点，来源内完全重复 %3 点；分析抽样中航带归属成功 %4 点，未归属 %5 点。")
                .arg(m_result.l3CheckedPoints)
                .arg(m_result.l3ReturnAnomalies)
                .arg(m_result.l3Duplicates)
                .arg(m_result.assignedPoints)
                .arg(m_result.unassignedPoints)
                .toStdString();
        if (m_result.l3ReturnAnomalies > 0)
            Warn(
                "L3 代表性抽样发现回波编号为零或回波序号大于总回波数；当前阶段只诊断，不在缺少发射脉冲分组依据时自动改写原始 LAS 回波。");
        if (m_result.l3Duplicates > 0)
            Warn(
                "L3 代表性抽样发现同一来源内坐标与 GPS 时间完全相同的重复点；当前保持原始 LAS 只读，后续在派生成果链中提供可追溯去重。");
    }

    std::vector<PlaneComparison> CompareStrips(const std::vector<FlightLayerSample>& samples)
    {
        auto comparisons = CompareLocalPlanes(samples, m_result.gridSize, m_watch.canceled);
        m_result.overlapPairs = BuildOverlapStatistics(comparisons, m_result.gridSize);
        Require(
            !comparisons.empty(),
            "当前抽样密度下未形成可用的跨航带重叠网格；请检查航带识别、GPS 时间或适当增大网格。");
        m_result.rigidNetwork = SolveStripRigidNetwork(
            BuildFoldConstraints(samples, m_result.gridSize, m_watch.canceled), m_result.strips,
            m_watch.canceled);
        Snapshot();
        return comparisons;
    }

    void Conclude()
    {
        m_watch.Report(
            {Stage::ComputeMetrics, 85, "正在计算稳定局部平面法向残差、MAD、RMSE 和 P95..."});
        for (const FlightLayerOverlapPair& pair : m_result.overlapPairs)
            m_result.adoptedPlaneConstraints += pair.reliablePlanes;
        m_result.residualDisplayRange =
            std::clamp(std::ranges::max(m_result.overlapPairs, {},
                                        &FlightLayerOverlapPair::p95NormalDifference)
                           .p95NormalDifference,
                       0.03, 1.0);
        m_result.diagnosis = SummarizeOverlapPairs(m_result.overlapPairs);
        m_result.layeringSignificant = IsLayeringSignificant(m_result.diagnosis);
        m_result.conclusion = BuildConclusionText(m_result.diagnosis);

        for (const FlightLayerOverlapPair& pair : m_result.overlapPairs)
            if (pair.jumps)
                Warn(
                    QString(
                        "航带 %1 与 %2 有 %3 处高差与其余各处相差 1 米以上，未计入统计：航迹可能在中途跳变，请在那里切剖面查看。")
                        .arg(pair.firstStrip + 1)
                        .arg(pair.secondStrip + 1)
                        .arg(pair.distanceOutliers));
        Warn(NavigationWarning());
        const FlightLayerRigidNetwork& network = m_result.rigidNetwork;
        Warn(
            network.accepted
                ? "已生成通过 A/B/C 独立验证的多航带刚体网络预览：每个逻辑航带只有一套固定参数，同一航带跨所有 LAS 瓦片共用；连通组最大可靠分层超过 10 厘米后，各参与航带全部点统一改正。当前仍不写出改正点云。"
                : "每航带唯一刚体参数网络未通过独立安全验证或不满足启动条件，当前仅显示原始分层诊断；点云写出未启用。");
        if (network.accepted && network.maxCorrection > 0.5)
            Warn(
                QString(
                    "整航带范围最大改正量为 %1 米，已超过 0.50 米；该数值只作大改正告警，不作为判废或裁剪阈值。")
                    .arg(network.maxCorrection));
        if (m_result.autoDownscaleCount > 0)
            Warn(QString("运行时内存触发自动降载 %1 次；报告已记录最终采用的抽样和重叠约束数量。")
                     .arg(m_result.autoDownscaleCount));
    }

    const char* NavigationWarning() const
    {
        if (m_request.smrmsgFiles.empty())
            return "未提供 SMRMSG，当前只能依据几何重叠诊断，无法使用导航精度先验。";
        if (!m_result.navigationAccuracy.available)
            return "SMRMSG 记录格式无效，未能形成导航精度汇总。";
        return m_result.navigationAccuracy.exceeded
                   ? "SMRMSG 精度 P95 超过首版筛查阈值，重叠分层可能混入导航误差。"
                   : "SMRMSG 精度汇总未见明显异常；当前仅用于导航质量筛查，不作为参数求解先验。";
    }

    const FlightLayerAnalysisRequest& m_request;
    const ResourceProbe& m_probe;
    const FlightLayerWatch& m_watch;
    FlightLayerAnalysisResult& m_result;
    PointCloudPackageInfo m_package;
    Las::SpatialReference m_system;
    MapExtent m_ground = PointCloudBounds::Empty().Range();
    std::vector<Track> m_segments;
};

} // namespace

FlightLayerAnalysisResult
FlightLayerAnalysisProcessor::Analyze(const FlightLayerAnalysisRequest& request,
                                      FlightLayerProgressCallback progress,
                                      JqShared::CancelCallback canceled) const
{
    const FlightLayerWatch watch{std::move(progress), std::move(canceled)};
    FlightLayerAnalysisResult result{.projectPath = request.projectPath,
                                     .sortieId = request.sortieId,
                                     .lasFiles = request.lasFiles,
                                     .jlasPath = request.jlasPath,
                                     .gridSize = request.gridSize};
    GuardInPlace(result, {.canceled = "单架次分层分析已取消。"},
                 [&] { SortieAnalysis(request, m_probe, watch, result).Run(); });
    return result;
}

} // namespace DeVozIO
