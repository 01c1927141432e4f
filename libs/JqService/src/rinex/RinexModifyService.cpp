#include "rinex/RinexModifyService.h"

#include "coordinates/GeodeticConversions.h"
#include "rinex/PositionPlan.h"
#include "text/AngleText.h"
#include "text/Utf8.h"

#include <QRegularExpression>

#include <optional>
#include <set>

namespace JqService {
namespace {

using namespace JqDomain;
using Tables = JqIO::LocalTableFileRepository;
using Files = JqIO::LocalRinexFileRepository;

std::optional<RinexControlPoint> ParseControlPoint(const TextRow& cells)
{
    if (cells.size() < 4 || cells[0].empty())
        return {};
    RinexControlPoint point{cells[0], cells[1], cells[2]};
    if (!JqShared::ParseLatLonText(cells[1], true, point.latitude) ||
        !JqShared::ParseLatLonText(cells[2], false, point.longitude) ||
        !RinexModifyService::ParseHeight(cells[3], point.ellipsoidalHeight))
        return {};
    const auto position =
        JqAlgorithm::GeodeticToGeocentric(point.latitude, point.longitude, point.ellipsoidalHeight);
    point.x = position.x;
    point.y = position.y;
    point.z = position.z;
    return point;
}

RinexObservationInfo WithGeodeticPosition(RinexObservationInfo info)
{
    const auto [latitude, longitude, height] =
        JqAlgorithm::CartesianToGeodetic({info.x, info.y, info.z});
    info.latitude = latitude;
    info.longitude = longitude;
    info.ellipsoidalHeight = height;
    info.latitudeText = JqShared::FormatDmsAngle(std::abs(latitude), latitude < 0 ? 'S' : 'N');
    info.longitudeText = JqShared::FormatDmsAngle(std::abs(longitude), longitude < 0 ? 'W' : 'E');
    return info;
}

void Append(std::vector<std::string>& texts, const std::vector<std::string>& more)
{
    texts.insert(texts.end(), more.begin(), more.end());
}

} // namespace

bool RinexModifyService::ParseHeight(const std::string& text, double& metres)
{
    static const QRegularExpression number(
        R"(^\s*([+-]?(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?)(?![,，.])\s*(mm|毫米|cm|厘米)?\D*$)",
        QRegularExpression::CaseInsensitiveOption);
    const auto match = number.match(ToQString(text));
    if (!JqShared::TryParseWholeNumber(match.captured(1).toStdString(), metres))
        return false;
    if (const QString unit = match.captured(2).toLower(); !unit.isEmpty())
        metres /= unit == "mm" || unit == "毫米" ? 1000 : 100;
    return true;
}

ControlPointReadResult RinexModifyService::ReadControlPoints(const std::string& path)
{
    return Guarded<ControlPointReadResult>([&] {
        const auto table = Tables::ReadPoints(path, CoordinateKind::Geodetic);
        Require(table.success, table.message);
        ControlPointReadResult result;
        for (const TextRow& cells : table.cells)
            if (auto point = ParseControlPoint(cells))
                result.points.push_back(std::move(*point));
        Require(!result.points.empty(), "控制点文件中没有有效的点号、纬度、经度和椭球高记录");
        if (const auto skipped = table.cells.size() - result.points.size())
            result.messages.push_back("已跳过 " + std::to_string(skipped) + " 行无效或标题数据");
        result.message = "控制点文件读取完成，共 " + std::to_string(result.points.size()) +
                         " 个点" + table.notes.Lines();
        result.success = true;
        return result;
    });
}

ObservationReadResult RinexModifyService::ReadObservations(const std::vector<std::string>& paths)
{
    ObservationReadResult result;
    std::set<std::string> seen;
    for (const std::string& path : paths) {
        if (!seen.insert(path).second)
            continue;
        if (const auto header = Files::ReadHeader(path); header.success)
            result.observations.push_back(WithGeodeticPosition(header.observation));
        else
            result.messages.push_back(path + ": " + header.message);
    }
    result.success = !result.observations.empty();
    result.message = result.success ? "RINEX 文件读取完成，共 " +
                                          std::to_string(result.observations.size()) + " 个文件"
                                    : "没有读取到有效的 RINEX 观测文件";
    return result;
}

std::vector<std::string> RinexModifyService::FindObservationFiles(const std::string& directory)
{
    return Files::FindObservationFiles(directory);
}

PositionUpdateResult RinexModifyService::ModifyPositions(PositionUpdateRequest request,
                                                         const FileCountCallback& progress,
                                                         const JqShared::CancelCallback& canceled)
{
    return Guarded<PositionUpdateResult>([&] {
        Require(!request.outputDirectory.empty(), "RINEX 输出目录为空");
        Require(!request.items.empty(), "没有待修改的 RINEX 文件");
        PositionUpdateResult result;
        for (int done = 0; const PositionUpdateItem& item : request.items) {
            if ((result.canceled = JqShared::IsCanceled(canceled)))
                break;
            if (progress)
                progress(done++, request.items.size());
            const auto copy = Files::WriteApproximatePosition(item, request, PositionOf(item));
            if (copy.success) {
                ++result.modifiedCount;
                result.copies.push_back({item.sourcePath, copy.outputPath});
            } else {
                ++result.failedCount;
                result.messages.push_back(item.sourcePath + ": " + copy.message);
            }
            Append(result.messages, copy.messages);
        }
        result.message = "已修改 " + std::to_string(result.modifiedCount) + " 个 RINEX 文件";
        if (result.failedCount > 0)
            result.message += "，失败 " + std::to_string(result.failedCount) + " 个";
        result.success = !result.canceled && result.failedCount == 0;
        return result;
    });
}

BaseStationDistributionResult
RinexModifyService::DistributeBaseStation(const BaseStationDistributionRequest& request,
                                          const FileCountCallback& progress,
                                          const JqShared::CancelCallback& canceled)
{
    return Files::DistributeBaseStation(request, progress, canceled);
}

} // namespace JqService
