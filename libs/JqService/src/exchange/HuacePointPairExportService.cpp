#include "exchange/HuacePointPairExportService.h"

#include "exchange/PointPairExports.h"

namespace JqService {

using namespace JqDomain;
using Files = JqIO::LocalHuacePointPairFileRepository;

HuacePointPairExportResult
HuacePointPairExportService::Export(const HuacePointPairExportRequest& request)
{
    return Guarded<HuacePointPairExportResult>([&] {
        const auto [points, ignoredRows, reading, remark] =
            ReadPointPairs(request.inputPath, request.outputPath);
        Require(!points.empty(), "控制点成果中没有可导出的有效点对");
        const auto file = Files::Write(request.outputPath, request.format, points);
        Require(file.success, file.message);
        const char* done = request.format == HuacePointPairFormat::CgoXml
                               ? "华测 CGO 参数点对已完成，点数="
                               : "华测 RTK 控制点对已完成，点数=";
        return HuacePointPairExportResult{true,
                                          int(points.size()),
                                          ignoredRows,
                                          file.path,
                                          done + std::to_string(points.size()) + reading,
                                          remark};
    });
}

} // namespace JqService
