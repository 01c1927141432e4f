#include "flightlayers/FlightLayerAnalysisProcessor.h"

#include "GuardInPlace.h"
#include "app/SystemResources.h"
#include "files/AtomicFile.h"
#include "flightlayers/FlightLayerSteps.h"
#include "pointcloud/LasSources.h"
#include "text/Utf8.h"

namespace DeVozIO {

using namespace JqDomain;
using JqShared::CancelCallback;

FlightLayerAnalysisProcessor::FlightLayerAnalysisProcessor(ResourceProbe probe)
    : m_probe(probe ? std::move(probe) : [] { return JqShared::QuerySystemResourceSnapshot(); })
{
}

TerraProjectDiscoveryResult FlightLayerAnalysisProcessor::DiscoverProject(
    const std::string& folder, FlightLayerProgressCallback progress, CancelCallback canceled) const
{
    TerraProjectDiscoveryResult result{.folderPath = folder};
    GuardInPlace(result, {.canceled = "智图项目发现已取消。"}, [&] {
        DiscoverSorties({progress, canceled}, result);
    });
    return result;
}

FlightLayerAnalysisResult
FlightLayerAnalysisProcessor::Analyze(const FlightLayerAnalysisRequest& request,
                                      FlightLayerProgressCallback progress,
                                      CancelCallback canceled) const
{
    FlightLayerAnalysisResult result{.projectPath = request.projectPath,
                                     .sortieId = request.sortieId,
                                     .lasFiles = request.lasFiles,
                                     .jlasPath = request.jlasPath,
                                     .gridSize = request.gridSize};
    GuardInPlace(result, {.canceled = "单架次分层分析已取消。"}, [&] {
        AnalyzeSortie(request, m_probe, {progress, canceled}, result);
    });
    return result;
}

FlightLayerProfileExtractionResult FlightLayerAnalysisProcessor::ExtractProfile(
    const FlightLayerAnalysisResult& analysis, const FlightLayerProfileSelection& selection,
    FlightLayerProgressCallback progress, CancelCallback canceled) const
{
    FlightLayerProfileExtractionResult result{.selection = selection};
    GuardInPlace(result, {.canceled = "二维剖面提取已取消。"}, [&] {
        CutStripProfile(analysis, {progress, canceled}, result);
    });
    return result;
}

FlightLayerReportResult
FlightLayerAnalysisProcessor::ExportReport(const FlightLayerAnalysisResult& analysis,
                                           const std::string& path) const
{
    FlightLayerReportResult result{.path = AbsoluteCloudPath(path)};
    result.success = JqShared::Attempt(&result.message, [&] {
        Require(!result.path.empty(), "报告输出路径为空。");
        Require(analysis.success, "只有成功完成的诊断结果可以导出报告。");
        JqIO::AtomicFile file(ToQString(result.path));
        Require(file.isOpen(), "无法创建诊断报告：" + file.errorString());
        file.write(QByteArray::fromStdString(LayeringReportText(analysis)));
        if (!file.Commit())
            ThrowRuntimeError("写入诊断报告失败：" + file.errorString());
        result.message = "诊断报告已导出：" + result.path;
    });
    return result;
}

} // namespace DeVozIO
