#include "raster/RasterPackageProcessor.h"

#include "GuardInPlace.h"
#include "files/WriteFailure.h"
#include "raster/JdomPackageFile.h"
#include "raster/PyramidBuilder.h"
#include "text/Utf8.h"

#include <QScopeGuard>
#include <QString>

namespace DeVozIO {
namespace {

using namespace JqDomain;
using Progress = RasterPackageConversionProgress;

constexpr GIntBig MaxGdalCacheBytes = 512 << 20;

/// Counts tiles and words each stage.
class Reporter {
public:
    explicit Reporter(RasterPackageProgressCallback callback) : m_callback(std::move(callback)) {}

    void SetTotal(std::uint64_t tiles) { m_state.totalTileCount = tiles; }

    void TileWritten(int level)
    {
        m_state.percentage = ++m_state.completedTileCount * 100 / m_state.totalTileCount;
        m_state.activeLevel = level;
        Report(level == 0 ? Progress::FinestLevel : Progress::ParentLevels);
    }

    void Report(Progress::Stage stage)
    {
        static constexpr const char* Texts[] = {"正在检查源影像", "正在写入最高分辨率图块",
                                                "正在构建 JDOM 父级金字塔",
                                                "正在回写索引并原子提交 JDOM", "JDOM 转换完成"};
        m_state.stage = stage;
        m_state.message = Texts[stage];
        if (m_callback)
            m_callback(m_state);
    }

private:
    RasterPackageProgressCallback m_callback;
    Progress m_state;
};

void CheckRequest(const RasterPackageConversionRequest& request)
{
    Require(JqRaster::HasJdomSuffix(request.target), "目标文件扩展名必须为 .jdom");
    Require(request.tileSize == 512, "JDOM V1 图块尺寸固定为 512");
    Require(request.quality >= 50 && request.quality <= 100, "JPEG 质量必须在 50 到 100 之间");
}

JqRaster::JdomDescription DescribePackage(const RasterPackageSourceInfo& source, int tileSize)
{
    return {.tileSize = std::uint32_t(tileSize),
            .width = std::uint64_t(source.width),
            .height = std::uint64_t(source.height),
            .geoTransform = source.geoTransform,
            .extent = source.extent,
            .projectionWkt = source.projectionWkt,
            .levels = JqRaster::BuildLevelPlan(source.width, source.height, tileSize)};
}

void WritePackage(const RasterPackageConversionRequest& request, OrthophotoSource& source,
                  unsigned threads, Reporter& reporter, const JqShared::CancelCallback& canceled)
{
    const GIntBig cacheBefore = GDALGetCacheMax64();
    const auto restoreCache = qScopeGuard([=] { GDALSetCacheMax64(cacheBefore); });
    GDALSetCacheMax64(std::min(cacheBefore, MaxGdalCacheBytes));

    JqRaster::JdomPackageWriter writer;
    JqIO::WriteTo(ToQString(request.target), [&] {
        writer.Begin(request.target, DescribePackage(source.info(), request.tileSize),
                     request.overwrite);
        reporter.SetTotal(writer.info().tileCount);
        PyramidBuilder builder(
            writer, threads, [&](int level) { reporter.TileWritten(level); }, canceled);
        builder.WriteFinestLevel(source, request.quality);
        builder.WriteParentLevels(std::max(75, request.quality - 4));
        reporter.Report(Progress::Committing);
        writer.Finish();
    });
}

} // namespace

RasterPackageSourceInfo RasterPackageProcessor::InspectSource(const std::string& path) const
{
    return OrthophotoSource(path, 1).info();
}

RasterPackageConversionResult
RasterPackageProcessor::Build(const RasterPackageConversionRequest& request,
                              RasterPackageProgressCallback progress,
                              JqShared::CancelCallback canceled) const
{
    RasterPackageConversionResult result{.source = request.source, .target = request.target};
    Reporter reporter(std::move(progress));
    GuardInPlace(result, [&] {
        reporter.Report(Progress::Inspecting);
        OrthophotoSource source(request.source, m_threads);
        result.sourceInfo = source.info();
        Require(source.info().valid, source.info().message);
        CheckRequest(request);
        JqShared::ThrowIfCanceled(canceled, "转换已取消");
        WritePackage(request, source, m_threads, reporter, canceled);

        result.packageInfo = InspectPackage(request.target);
        Require(result.packageInfo.valid,
                "JDOM 已写入但最终检查失败：" + result.packageInfo.message);
        result.fileSizeBytes = result.packageInfo.fileSize;
        if (source.info().fileSize > 0)
            result.compressionRatio = double(result.fileSizeBytes) / source.info().fileSize;
        result.message = result.packageInfo.message;
        reporter.Report(Progress::Done);
    });
    return result;
}

RasterPackageInfo RasterPackageProcessor::InspectPackage(const std::string& path) const
{
    JqRaster::JdomPackageFile package;
    if (std::string error; !JqShared::Attempt(&error, [&] { package.OpenRead(path); }))
        return {.path = path, .message = error};
    const JqRaster::JdomDescription& info = package.info();
    return {.valid = true,
            .verified = true,
            .versionSupported = info.version == 1,
            .path = path,
            .version = info.version,
            .tileSize = info.tileSize,
            .fileSize = info.fileSize,
            .width = info.width,
            .height = info.height,
            .tileCount = info.tileCount,
            .levelCount = int(info.levels.size()),
            .geoTransform = info.geoTransform,
            .extent = info.extent,
            .projectionWkt = info.projectionWkt,
            .message = QString("JQF V%1 检查通过：%2 x %3，%4 层，%5 个图块")
                           .arg(info.version)
                           .arg(info.width)
                           .arg(info.height)
                           .arg(info.levels.size())
                           .arg(info.tileCount)
                           .toStdString()};
}

} // namespace DeVozIO
