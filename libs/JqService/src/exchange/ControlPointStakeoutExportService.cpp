#include "exchange/ControlPointStakeoutExportService.h"

#include "coordinates/GaussKrugerProjector.h"
#include "exchange/PointPairExports.h"
#include "text/NumberText.h"

#include <algorithm>

namespace JqService {
namespace {

using namespace JqDomain;
using Files = JqIO::LocalTextFileRepository;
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

ControlPointStakeoutExportResult
ControlPointStakeoutExportService::Export(const InputOutputPaths& request)
{
    return Guarded<ControlPointStakeoutExportResult>([&] {
        const auto [points, ignoredRows, reading, remark] =
            ReadPointPairs(request.inputPath, request.outputPath);
        Require(!points.empty(), "控制点成果中没有可导出的有效数据");
        const double meridian = StakeoutCentralMeridian(points);
        const std::string text = StakeoutText(points, meridian);
        const auto file = Files::Write({request.outputPath, text});
        Require(file.success, file.message);
        return ControlPointStakeoutExportResult{
            true,
            int(points.size()),
            ignoredRows,
            meridian,
            text,
            file.path,
            "标准2000和施工展点已完成，点数=" + std::to_string(points.size()) +
                "，中央子午线=" + FormatFixedNumber(meridian, 0) + "度" + reading,
            remark};
    });
}

} // namespace JqService
