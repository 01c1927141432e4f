#include "terrain/LocalTerrainPackageConverter.h"

#include "SamePath.h"
#include "files/AtomicFile.h"
#include "terrain/ConversionReport.h"
#include "terrain/TerrainPackageFile.h"
#include "terrain/TerrainPackageFormat.h"
#include "terrain/TerrainProfiles.h"
#include "terrain/TifSourceInspection.h"
#include "text/Utf8.h"

#include <QFileInfo>

namespace DeVozIO {

using namespace JqDomain;
using Stage = TerrainConversionStage;

namespace {

bool IsPlanar(const TifToJqtConversionRequest& request)
{
    return request.targetProfile == PlanarLosslessProfile ||
           request.targetProfile == PlanarDisplayProfile;
}

void CheckRequest(const TifToJqtConversionRequest& request)
{
    const QString target = ToQString(request.targetPath);
    Require(!request.sourceTifPath.empty(), "源 tif 文件路径为空");
    Require(!QFileInfo::exists(target) || (request.overwriteExisting &&
                                           !IsSamePath(ToQString(request.sourceTifPath), target)),
            "目标 jqt 文件已存在，且未允许覆盖");
    if (IsPlanar(request))
        return;
    const bool isInt16 = request.dataType == TerrainDataType::Int16Scaled;
    Require(isInt16 || request.dataType == TerrainDataType::Float32,
            "当前 jqt 仅接通 Float32 和 Int16Scaled 高程写包");
    Require(request.compression >= TerrainCompression::None &&
                request.compression <= TerrainCompression::Zstd,
            "当前 jqt 已接通 None、LZ4、zlib、zstd 写包");
    Require(isInt16 || request.compression == TerrainCompression::None,
            "当前 jqt 压缩写包仅接通 Int16Scaled + LZ4/zlib/zstd");
    Require(IsSupportedSampleCount(request.tileSampleCount), UnsupportedSampleCountText);
}

bool PrepareFolders(TerrainConversionRun& run)
{
    // A target folder that can't be made shows when the first file is written there.
    std::ignore = JqIO::EnsureParentDirectory(ToQString(run.request.targetPath));
    run.result.workspaceReady = PrepareConversionWorkspace(
        run.request.workspaceDirectory, run.request.targetPath, run.result, run.result.message);
    if (!run.result.workspaceReady)
        run.Report(100, Stage::Report, run.result.message);
    return run.result.workspaceReady;
}

bool IsReady(const TifToJqtConversionRequest& request, const TifSourceInspectionResult& source)
{
    if (!source.extent.isValid())
        return false;
    if (IsPlanar(request))
        return source.rasterSizeValid;
    if (request.projectionTransformMode == ProjectionTransformMode::None)
        return source.coordinateKind == GeographicSource;
    return request.projectionTransformMode == ProjectionTransformMode::T47Parameters ||
           source.hasSpatialReference;
}

std::string NotReadyText(ProjectionTransformMode mode, const TifSourceInspectionResult& source)
{
    std::string text = "源 tif 元数据不完整，无法继续转换";
    if (!source.metadataIssue.empty())
        text += ": " + source.metadataIssue;
    if (mode == ProjectionTransformMode::StandardProjection && !source.hasSpatialReference)
        text += "；当前无法执行标准投影转换";
    if (mode == ProjectionTransformMode::T47Parameters && !source.extent.isValid())
        text += "；当前即使选择 T47 参数文件，也缺少可用范围";
    return text;
}

bool AcceptSource(TerrainConversionRun& run)
{
    run.Report(5, Stage::SourceInspection, WorkingText);
    if (JqShared::IsCanceled(run.canceled)) {
        run.Stop(UserCanceledText);
        return false;
    }
    const Stopwatch clock;
    TifSourceInspectionResult& source = run.result.sourceInspection;
    source = InspectTifSource(run.request.sourceTifPath, run.request.tileSampleCount);
    source.sourceSummary += clock.Suffix();
    run.result.sourceValidated = source.fileExists;
    const bool ready = run.result.sourceMetadataReady = IsReady(run.request, source);
    run.BeginStage(Stage::SourceInspection, {}, source.fileExists);
    run.CompleteStage(source.sourceSummary, source.fileExists);
    run.Report(ready ? 10 : 100, Stage::SourceInspection, source.sourceSummary);
    if (!ready) {
        run.result.message = NotReadyText(run.request.projectionTransformMode, source);
        run.BeginStage(Stage::SpatialReference, WorkingText, false);
        run.WriteReport();
        run.Report(100, Stage::Report, run.result.message);
    }
    return ready;
}

} // namespace

TifSourceInspectionResult
LocalTerrainPackageConverter::InspectSourceTif(const std::string& sourceTifPath)
{
    return InspectTifSource(sourceTifPath, TifToJqtConversionRequest().tileSampleCount);
}

TifToJqtConversionResult
LocalTerrainPackageConverter::ConvertTifToJqt(const TifToJqtConversionRequest& request,
                                              TerrainProgressCallback progress,
                                              JqShared::CancelCallback canceled)
{
    TerrainConversionRun run(request, std::move(progress), std::move(canceled));
    std::ignore = JqShared::Attempt(&run.result.message, [&] {
        Require(HasJdemSuffix(request.targetPath), "高程包输出文件必须使用 .jdem 后缀。");
        run.Report(0, Stage::SourceInspection, WorkingText);
        CheckRequest(request);
        if (!PrepareFolders(run) || !AcceptSource(run))
            return;
        if (request.targetProfile == PlanarLosslessProfile)
            ConvertToLosslessDsm(run);
        else if (request.targetProfile == PlanarDisplayProfile)
            ConvertToDisplayDsm(run);
        else
            ConvertToTilePackage(run);
    });
    return std::move(run.result);
}

} // namespace DeVozIO
