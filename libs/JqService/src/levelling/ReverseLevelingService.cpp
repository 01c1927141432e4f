#include "levelling/ReverseLevelingService.h"

#include "ErrorText.h"
#include "Errors.h"
#include "levelling/ReverseLevelingAlgorithm.h"
#include "levelling/ReverseLevelingFileRepository.h"
#include "text/Utf8.h"

#include <QFileInfo>

#include <random>

namespace JqService {

using namespace JqDomain;
using Algorithm = JqAlgorithm::ReverseLevelingAlgorithm;
using Files = JqIO::ReverseLevelingFileRepository;

SegmentImportResult ReverseLevelingService::ImportSegments(const std::string& workbookPath)
{
    return Guarded<SegmentImportResult>([&] {
        SegmentImportResult result{.segments = Files::ReadSegments(workbookPath)};
        result.success = !result.segments.empty();
        result.message = result.success ? QString("已从【高差统计】导入 %1 个测段")
                                              .arg(result.segments.size())
                                              .toStdString()
                                        : "【高差统计】工作表中数据不足（至少需要起点和1个终点）";
        return result;
    });
}

std::string ReverseLevelingService::CheckRequest(const ReverseLevelingRequest& request)
{
    if (request.segments.empty())
        return "请先录入或导入测段数据";
    if (auto problem = Algorithm::CheckSegments(request.segments); !problem.empty())
        return problem;
    return request.outputPath.empty() ? "请先指定输出 CSV 文件路径" : "";
}

ReverseLevelingResult ReverseLevelingService::Generate(const ReverseLevelingRequest& request)
{
    return Guarded<ReverseLevelingResult>([&] {
        RequireNoError(CheckRequest(request));
        const auto stations = Algorithm::GenerateStations(request.segments, std::random_device()());
        const std::string path = Files::WriteSimulatedReadings(request.outputPath, stations);
        const auto summary =
            QString("水准观测数据已生成: %1，共 %2 站")
                .arg(QFileInfo(ToQString(path)).fileName(), QString::number(stations.size()));
        return ReverseLevelingResult{.success = true,
                                     .outputPath = path,
                                     .stations = int(stations.size()),
                                     .message = summary.toStdString()};
    });
}

} // namespace JqService
