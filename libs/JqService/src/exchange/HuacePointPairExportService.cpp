#include "exchange/HuacePointPairExportService.h"

#include "exchange/PointPairExports.h"

namespace JqService {

using namespace JqDomain;
using Files = JqIO::LocalHuacePointPairFileRepository;

PointPairExportResult HuacePointPairExportService::Export(const InputOutputPaths& paths,
                                                          HuacePointPairFormat format)
{
    return Guarded<PointPairExportResult>([&] {
        const PointPairs pairs = ReadPointPairs(paths.inputPath, paths.outputPath);
        Require(!pairs.points.empty(), "控制点成果中没有可导出的有效点对");
        const auto file = Files::Write(paths.outputPath, format, pairs.points);
        Require(file.success, file.message);
        const char* done = format == HuacePointPairFormat::CgoXml
                               ? "华测 CGO 参数点对已完成，点数="
                               : "华测 RTK 控制点对已完成，点数=";
        return PointPairExportResult{true, file.path,
                                     done + std::to_string(pairs.points.size()) + pairs.reading,
                                     pairs.remark};
    });
}

} // namespace JqService
