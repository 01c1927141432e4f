#include "exchange/ControlPointStakeoutExportService.h"

#include "coordinates/GaussKrugerProjector.h"
#include "exchange/PointPairExports.h"
#include "files/AtomicFile.h"
#include "text/NumberText.h"
#include "text/Utf8.h"

#include <algorithm>

namespace JqService {
namespace {

using namespace JqDomain;
using JqShared::FormatFixedNumber;

double StakeoutCentralMeridian(const std::vector<ControlPointPair>& points)
{
    double sum = 0;
    for (const ControlPointPair& point : points)
        sum += point.longitude;
    return NearestThreeDegreeCentralMeridian(sum / points.size());
}

/// The format has no quoting: a comma in a name would shift the coordinates.
std::string StakeoutLine(std::string name, double north, double east, double height)
{
    std::ranges::replace_if(
        name, [](char c) { return c == ',' || c == '\r' || c == '\n'; }, '_');
    return "U0," + name + ',' + FormatFixedNumber(east, 4) + ',' + FormatFixedNumber(north, 4) +
           ',' + FormatFixedNumber(height, 4) + "\r\n";
}

std::string StakeoutText(const std::vector<ControlPointPair>& points, double centralMeridian)
{
    const auto zone = MakeGaussProjectionSettings(centralMeridian, 0);
    std::string text;
    for (const ControlPointPair& point : points) {
        const auto plane =
            JqAlgorithm::GaussKrugerForward({point.latitude, point.longitude, point.height}, zone);
        text += StakeoutLine(point.name, point.north, point.east, point.localHeight);
        text += StakeoutLine(point.name + "-2000", plane.x, plane.y, point.height);
    }
    return text;
}

} // namespace

PointPairExportResult ControlPointStakeoutExportService::Export(const InputOutputPaths& request)
{
    return Guarded<PointPairExportResult>([&] {
        const PointPairs pairs = ReadPointPairs(request.inputPath, request.outputPath);
        Require(!pairs.points.empty(), "控制点成果中没有可导出的有效数据");
        const double meridian = StakeoutCentralMeridian(pairs.points);
        const QString path = ToQString(request.outputPath);
        Require(JqIO::EnsureParentDirectory(path), "无法创建文本输出目录");
        const auto outcome = JqIO::SaveFile(path, StakeoutText(pairs.points, meridian));
        Require(outcome != JqIO::SaveOutcome::NotCreated, "文本输出文件无法写入");
        Require(outcome == JqIO::SaveOutcome::Saved, "文本输出文件写入不完整");
        return PointPairExportResult{
            true, request.outputPath,
            "标准2000和施工展点已完成，点数=" + std::to_string(pairs.points.size()) +
                "，中央子午线=" + FormatFixedNumber(meridian, 0) + "度" + pairs.reading,
            pairs.remark, meridian};
    });
}

} // namespace JqService
