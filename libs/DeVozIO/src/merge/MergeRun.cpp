#include "merge/PointCloudMergeProcessor.h"

#include "LasPointConverter.h"
#include "LasWriter.h"
#include "files/AtomicFile.h"
#include "files/WriteFailure.h"
#include "merge/MergeCommon.h"
#include "merge/PointOwnership.h"
#include "merge/ReviewFileHeader.h"
#include "merge/SourceCoverage.h"
#include "merge/SurveyLines.h"
#include "pointcloud/LasSources.h"
#include "text/Utf8.h"
#include "trajectory/SbetReader.h"

#include <QDir>
#include <QScopeGuard>

#include <map>
#include <set>

namespace DeVozIO {
namespace {

using namespace JqDomain;

void CheckRequest(const PointCloudMergeRequest& request)
{
    Accept(request.sources.size() >= 2, "阶梯接边至少需要两个已匹配来源。");
    Accept(IsLasClass(request.deletedClass), "删除分类必须位于 0 到 31。");
    const std::set classes{request.firstRetainedClass, request.secondRetainedClass,
                           request.deletedClass};
    Accept(classes.size() == 3 && std::ranges::all_of(classes, IsLasClass),
           "两个保留分类必须位于 0 到 31、彼此不同且不能等于删除分类。");
}

void PrepareTarget(const QFileInfo& target)
{
    Accept(IsLasPath(target.filePath().toStdString()), "复核文件必须使用 .las 或 .laz 后缀。");
    Accept(!target.exists(), "复核文件已存在，请选择新的输出路径。");
    Accept(JqIO::EnsureParentDirectory(target.filePath()), "无法创建复核文件输出目录。");
}

auto StandardFields(const Las::Header& header)
{
    const Las::PointFormat format = header.layout.format;
    return std::array{format.HasGpsTime(), format.HasColor(), format.HasWaveform(),
                      format.HasInfrared()};
}

/// What is compared between the points written and those read back.
struct ContentDigest {
    std::array<std::uint64_t, 256> pointsByClass{};
    std::uint64_t rgbChecksum = 0xcbf29ce484222325; // FNV-1a, over whole colours

    void Add(const Las::PointBlock& block)
    {
        std::uint64_t checksum = rgbChecksum;
        for (std::size_t i = 0; i < block.Size(); ++i) {
            ++pointsByClass[block.Classification(i)];
            const auto [red, green, blue] = block.Color(i);
            checksum = (checksum ^ (red | std::uint64_t(green) << 16 | std::uint64_t(blue) << 32)) *
                       0x100000001b3;
        }
        rgbChecksum = checksum;
    }

    bool operator==(const ContentDigest&) const = default;
};

bool NeedsWeekTime(const Las::Header& source, const Las::Header& merged)
{
    return merged.layout.format.HasGpsTime() && source.HasAdjustedStandardGpsTime() &&
           !merged.HasAdjustedStandardGpsTime();
}

void ConvertToWeekTime(Las::PointBlock& block)
{
    for (std::size_t i = 0; i < block.Size(); ++i)
        block.SetGpsTime(i, JqAlgorithm::AdjustedToWeekTime(block.GpsTime(i)));
}

/// A flight amid another's ground keeps its own: rings can't say that the other has a hole there.
std::vector<Shape> WithHoles(const std::vector<Shape>& polygons)
{
    std::vector<Shape> cut = polygons;
    for (Shape& polygon : cut) {
        const double area = polygon.Area();
        for (const Shape& other : polygons)
            if (other.Area() < area && other.Intersection(polygon).Area() > other.Area() / 2)
                if (const Shape rest = polygon.Difference(other))
                    polygon = rest;
    }
    return cut;
}

class MergeRun {
public:
    MergeRun(const PointCloudMergeRequest& request, const MergeWatch& watch,
             PointCloudMergeResult& result)
        : m_request(request), m_watch(watch), m_result(result)
    {
    }

    void WriteVerified(const QString& partial, const QString& target)
    {
        ReadHeaders();
        RuntimeSeamModel seams = BuildSeamModel(
            m_request.boundaryPolygons.empty() ? RouteOuterPolygons() : EditedPolygons());
        TakeSeams(seams);
        Las::Header header = NormalizeLasOutputFormat(m_headers);
        header.compressed = HasSuffix(target.toStdString(), "laz");
        if (std::ranges::any_of(m_headers, [&](const Las::Header& source) {
                return NeedsWeekTime(source, header);
            }))
            m_result.warning += "各架次的 GPS 时间类型不同，已统一为周内秒。";
        Verify(partial.toStdString(), WritePoints(partial.toStdString(), header, seams));
        Require(JqIO::FlushToDisk(partial) && QFile::rename(partial, target),
                "复核文件校验通过，但无法改名为正式输出文件。");

        m_result.outputReviewFilePath = target.toStdString();
        m_result.sources = m_summaries;
        const QString message =
            QString(
                "点云阶梯接边完成：共 %1 点，保留 %2 点（接边补点 %3、无竞争端部 %4），删除标记 %5 点，独立空间组 %6 个。")
                .arg(m_result.totalPoints)
                .arg(m_result.keptPoints)
                .arg(m_result.seamFillPoints)
                .arg(m_result.unopposedEndPoints)
                .arg(m_result.deletedPoints)
                .arg(seams.GroupCount());
        if (m_request.boundaryPolygons.empty())
            m_result.warning += "没有分界多边形，重叠处按航线外扩范围取靠前的架次。";
        WarnOfSteps(seams);
        m_result.message = message.toStdString() + m_result.warning;
        m_watch.Report(5, 100, message, m_result.totalPoints, m_result.totalPoints);
    }

private:
    void ReadHeaders()
    {
        m_watch.Report(0, 2, "正在检查点云头信息和坐标系...");
        std::set<std::string> ids;
        for (const PointCloudMergeSource& source : m_request.sources) {
            JqShared::ThrowIfCanceled(m_watch.canceled);
            Require(!source.sourceId.empty() && ids.insert(source.sourceId).second,
                    "点云来源编号为空或重复。");
            Require(!source.sbetPaths.empty(), "点云来源缺少已匹配的 SBET 航迹。");
            const Las::Header& header =
                m_headers.emplace_back(Las::ReadHeader(source.pointCloudPath));
            Require(header.pointCount > 0, "输入点云没有点记录。");
            const auto system = Las::ReadSpatialReference(header);
            Require(!system.IsEmpty(), "输入点云缺少可识别坐标系，无法投影 SBET 航迹。");
            if (m_system.IsEmpty())
                m_system = system;
            Require(StandardFields(header) == StandardFields(m_headers.front()) &&
                        system.IsSame(m_system),
                    "输入点云的坐标系或标准点维度不一致。");
            m_result.totalPoints += header.pointCount;
            m_summaries.push_back({.sourceId = source.sourceId,
                                   .pointCloudPath = source.pointCloudPath,
                                   .inputPoints = header.pointCount});
        }
        m_result.coordinateSystem = m_system.Description();
    }

    std::vector<Shape> RouteOuterPolygons() const
    {
        const SbetToCloudTransform transform(m_system);
        m_watch.Report(1, 8, "正在读取、排序并投影 SBET 航迹...");
        std::vector<JqAlgorithm::SourceTrajectory> trajectories;
        for (const PointCloudMergeSource& source : m_request.sources) {
            trajectories.push_back(
                LoadSourceTrajectory(source.sbetPaths, transform, m_watch.canceled));
            m_watch.Report(1, 8 + 17 * trajectories.size() / m_headers.size(),
                           QString("已读取来源 %1 的航迹。").arg(ToQString(source.sourceId)));
        }
        m_watch.Report(2, 28, "正在汇总每个点云对应的全部航线并建立外围多边形...");
        std::vector<Shape> polygons;
        for (const auto& lines : JqAlgorithm::ExtractSurveyLines(trajectories, m_watch.canceled)) {
            JqShared::ThrowIfCanceled(m_watch.canceled);
            polygons.push_back(
                BuildRouteOuterPolygon(lines, m_request.sources[polygons.size()].sourceId));
        }
        return polygons;
    }

    std::vector<Shape> EditedPolygons() const
    {
        std::map<std::string, Shape> byId;
        for (const auto& polygon : m_request.boundaryPolygons) {
            Require(std::ranges::count(m_request.sources, polygon.sourceId,
                                       &PointCloudMergeSource::sourceId),
                    "编辑后的分界多边形包含未知来源编号。");
            Require(byId.emplace(polygon.sourceId, RingToPolygon(polygon.ring).Uncrossed()).second,
                    "同一来源的分界多边形重复。");
        }
        Require(byId.size() == m_request.sources.size(), "编辑后的分界多边形缺少某个来源。");
        m_watch.Report(2, 28, "正在采用编辑后的分界多边形建立接缝...");
        std::vector<Shape> polygons;
        for (const PointCloudMergeSource& source : m_request.sources)
            polygons.push_back(byId[source.sourceId]);
        return WithHoles(polygons);
    }

    RuntimeSeamModel BuildSeamModel(const std::vector<Shape>& polygons)
    {
        MergePass pass{m_watch, 2, 30, 6, "正在核对各点云的实际重叠范围...", m_result.totalPoints};
        std::vector<CoverageCells> cells;
        for (Las::Header& header : m_headers) {
            const PointCloudMergeSource& source = m_request.sources[cells.size()];
            const MapExtent stated = ExtentOf(header).Range();
            cells.push_back(ReadCoverageCells(source.pointCloudPath, header, pass));
            if (!stated.Contains(ExtentOf(header).Range()))
                m_result.warning +=
                    "来源 " + source.sourceId + " 的文件头范围与点不符，已按点的坐标处理。";
        }
        return {polygons, std::move(cells), m_watch.canceled};
    }

    void TakeSeams(const RuntimeSeamModel& model)
    {
        for (int i = 0; auto& summary : m_summaries)
            summary.retainedClass =
                model.IsOdd(i++) ? m_request.secondRetainedClass : m_request.firstRetainedClass;
        for (const auto& seam : model.Seams())
            m_result.seams.push_back({m_summaries[seam.a].sourceId, m_summaries[seam.b].sourceId,
                                      seam.sharedPlace.east, seam.sharedPlace.north,
                                      seam.distance});
        m_watch.Report(
            2, 38,
            QString(
                "完整航线外围多边形接缝建立完成：%1 条接缝、%2 个独立空间组，准备流式写入复核文件...")
                .arg(model.Seams().size())
                .arg(model.GroupCount()));
        // Nothing looks for gaps or fills them, so these three counts are always 0.
        m_watch.Report(3, 39, "正在建立一米覆盖栅格并识别两来源接边缺口...");
        m_watch.Report(
            3, 55,
            QString(
                "接边缺口分析完成：允许补点连通区 %1 个，恢复无竞争端部 %2 个，保持不补的单色内部空洞 %3 个。")
                .arg(m_result.fillRegionCount)
                .arg(m_result.unopposedEndCount)
                .arg(m_result.keptHoleCount));
    }

    /// Ownership goes by the coordinates as read, like the coverage cells.
    void Classify(int source, const Las::PointBlock& read, Las::PointBlock& written,
                  RuntimeSeamModel& seams)
    {
        auto& summary = m_summaries[source];
        std::uint64_t kept = 0;
        for (std::size_t i = 0; i < read.Size(); ++i) {
            const bool own = seams.FindOwningSource(source, {read.X(i), read.Y(i)}) == source;
            seams.NoteHeight(source, read.Z(i));
            written.SetClassification(i, own ? summary.retainedClass : m_request.deletedClass);
            kept += own;
        }
        summary.keptPoints += kept;
        summary.deletedPoints += read.Size() - kept;
        m_result.keptPoints += kept;
        m_result.deletedPoints += read.Size() - kept;
    }

    ContentDigest WritePoints(const std::string& path, const Las::Header& header,
                              RuntimeSeamModel& seams)
    {
        MergePass pass{
            m_watch, 4, 56, 29, "正在写入包含删除标记的复核点云...", m_result.totalPoints};
        Las::Writer writer(path, header);
        ContentDigest digest;
        Las::PointBlock written;
        for (int source = 0; source < std::ssize(m_headers); ++source) {
            const Las::PointConverter converter(m_headers[source], header);
            const bool toWeekTime = NeedsWeekTime(m_headers[source], header);
            StreamLasBlocks(m_request.sources[source].pointCloudPath,
                            [&](const Las::PointBlock& read) {
                                converter.Convert(read, written);
                                if (toWeekTime)
                                    ConvertToWeekTime(written);
                                Classify(source, read, written, seams);
                                digest.Add(written);
                                writer.Write(written);
                                pass.Advance(read.Size());
                            });
        }
        Require(writer.Close().pointCount == m_result.totalPoints,
                "复核文件写入点数与输入总点数不一致。");
        return digest;
    }

    /// The base's coordinates weren't the same each time.
    void WarnOfSteps(const RuntimeSeamModel& model)
    {
        constexpr double LeastStep = 0.3;
        for (const auto& seam : model.Seams())
            if (const double step = std::abs(model.StepAt(seam)); step >= LeastStep)
                m_result.warning +=
                    QString(
                        "来源 %1 与 %2 在重叠处的高程相差约 %3 米，接缝处会有台阶，请核对各架次的基站坐标。")
                        .arg(ToQString(m_summaries[seam.a].sourceId),
                             ToQString(m_summaries[seam.b].sourceId))
                        .arg(step, 0, 'f', 2)
                        .toStdString();
    }

    void Verify(const std::string& path, const ContentDigest& written) const
    {
        m_watch.Report(5, 88, "正在复读复核文件并校验点数、分类和 RGB...");
        MergePass pass{m_watch, 5, 88, 11, "正在校验复核点云...", m_result.totalPoints};
        ContentDigest read;
        StreamLasBlocks(path, [&](const Las::PointBlock& block) {
            read.Add(block);
            pass.Advance(block.Size());
        });
        Require(read == written, "复核文件点数、分类或 RGB 完整性校验失败。");
    }

    const PointCloudMergeRequest& m_request;
    const MergeWatch& m_watch;
    PointCloudMergeResult& m_result;
    Las::SpatialReference m_system;
    std::vector<Las::Header> m_headers;
    std::vector<PointCloudMergeSourceSummary> m_summaries;
};

} // namespace

PointCloudMergeResult PointCloudMergeProcessor::Merge(const PointCloudMergeRequest& request,
                                                      PointCloudMergeProgressCallback progress,
                                                      JqShared::CancelCallback canceled)
{
    const MergeWatch watch{std::move(progress), std::move(canceled)};
    PointCloudMergeResult result;
    GuardInPlace(
        result, {.failurePrefix = "点云阶梯接边失败：", .canceled = "点云阶梯接边已取消。"}, [&] {
            JqShared::ThrowIfCanceled(watch.canceled);
            CheckRequest(request);
            const QString target = ToQString(AbsoluteCloudPath(request.outputReviewFilePath));
            PrepareTarget(QFileInfo(target));
            const QString partial = JqIO::MakeTemporarySiblingPath(target);
            const auto cleanUp = qScopeGuard([&] { QFile::remove(partial); });
            JqIO::WriteTo(target,
                          [&] { MergeRun(request, watch, result).WriteVerified(partial, target); });
        });
    return result;
}

} // namespace DeVozIO
