#include "terrain/ConversionReport.h"

#include "files/AtomicFile.h"
#include "text/Utf8.h"

#include <QDir>
#include <QFileInfo>

#include <sstream>

namespace DeVozIO {
namespace {

using namespace JqDomain;

template <class Enum>
const char* NameOf(Enum value, std::initializer_list<const char*> names, const char* other)
{
    return std::size_t(value) < names.size() ? names.begin()[std::size_t(value)] : other;
}

const char* StageName(TerrainConversionStage stage)
{
    return NameOf(stage,
                  {"未知", "空间参考与无效值统一", "层级范围规划", "最高细节层瓦片生成", "未知",
                   "jqt 写包", "转换报告输出"},
                  "未知阶段");
}

void AppendInspection(std::ostream& report, const TifSourceInspectionResult& source)
{
    for (const auto& [label, text] : {std::pair("sourceSummary=", source.sourceSummary),
                                      std::pair("gdalInspection=", source.gdalInspection),
                                      std::pair("metadataIssue=", source.metadataIssue),
                                      std::pair("coordinateSystem=", source.coordinateSystem)}) {
        if (!text.empty())
            report << label << text << '\n';
    }
    if (source.extent.isValid())
        report << "extent=" << ExtentText(source.extent) << '\n';
}

} // namespace

std::string ExtentText(const GeoBounds& extent)
{
    std::ostringstream text;
    text << extent.minX << ',' << extent.minY << ',' << extent.maxX << ',' << extent.maxY;
    return text.str();
}

const char* DataTypeName(TerrainDataType dataType)
{
    return NameOf(dataType, {"float32", "int16-scaled"}, "unknown");
}

const char* CompressionName(TerrainCompression compression)
{
    return NameOf(compression, {"none", "lz4", "zlib", "zstd"}, "unknown");
}

const char* ProjectionTransformModeName(ProjectionTransformMode mode)
{
    return NameOf(mode, {"无需投影转换", "标准投影转换", "T47 参数转换"}, "无需投影转换");
}

bool PrepareConversionWorkspace(const std::string& workspaceDirectory,
                                const std::string& targetPath, TifToJqtConversionResult& result,
                                std::string& error)
{
    const QFileInfo target(ToQString(targetPath));
    const QString workspace =
        workspaceDirectory.empty() ? target.absolutePath() : ToQString(workspaceDirectory);
    if (!QDir().mkpath(workspace)) {
        error = "转换工作目录创建失败";
        return false;
    }
    const auto inside = [&](const QString& name) {
        return ToUtf8StdString(QDir(workspace).filePath(name));
    };
    const QString base =
        target.completeBaseName().isEmpty() ? "terrain" : target.completeBaseName();
    result.workspaceDirectory = result.reportDirectory = ToUtf8StdString(workspace);
    result.metaDirectory = inside("meta");
    result.tilesDirectory = inside("tiles");
    result.reportPath = inside(base + "_conversion_report.txt");
    return true;
}

std::string BuildConversionReportText(const TifToJqtConversionRequest& request,
                                      const TifToJqtConversionResult& result)
{
    std::ostringstream report;
    const auto item = [&](const char* label, const auto& value) {
        report << label << value << '\n';
    };
    report << std::boolalpha << "Terrolan tif -> jqt 转换报告\n";
    item("source=", result.sourcePath);
    item("target=", result.targetPath);
    item("workspace=", result.workspaceDirectory);
    item("tileSampleCount=", request.tileSampleCount);
    item("dataType=", DataTypeName(request.dataType));
    item("compression=", CompressionName(result.compression));
    item("targetProfile=", request.targetProfile);
    item("projectionTransformMode=", ProjectionTransformModeName(request.projectionTransformMode));
    item("t47ParameterFilePath=", request.t47ParameterFilePath);
    item("targetMinLod=", result.minLod);
    item("targetMaxLod=", result.maxLod);
    item("targetFileSizeBytes=", result.targetFileSizeBytes);
    item("targetToSourceSizeRatio=", result.targetToSourceSizeRatio);
    item("sourceValidated=", result.sourceValidated);
    item("sourceMetadataReady=", result.sourceMetadataReady);
    item("skeletonOnly=", result.skeletonOnly);
    report << '\n';
    AppendInspection(report, result.sourceInspection);
    report << "\n阶段结果:\n";
    for (const TerrainConversionStageResult& stage : result.stageResults)
        report << "- " << StageName(stage.stage) << " | ready=" << stage.ready
               << " | completed=" << stage.completed << " | " << stage.message << '\n';
    item("\nsummary=", result.message);
    return report.str();
}

bool WriteConversionReport(const TifToJqtConversionRequest& request,
                           TifToJqtConversionResult& result)
{
    result.reportWritten =
        JqIO::SaveFile(ToQString(result.reportPath), BuildConversionReportText(request, result)) ==
        JqIO::SaveOutcome::Saved;
    return result.reportWritten;
}

} // namespace DeVozIO
