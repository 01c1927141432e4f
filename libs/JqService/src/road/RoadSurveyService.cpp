#include "road/RoadSurveyService.h"

#include "Errors.h"
#include "coordinates/MeridianSide.h"
#include "coordinates/T47ParameterService.h"
#include "coordinates/T47Transformer.h"
#include "road/HintcadReaders.h"
#include "road/RoadAlignment.h"
#include "road/RoadFileWriters.h"
#include "road/RoadKmlWriter.h"
#include "road/StationText.h"
#include "road/TerrainThinning.h"
#include "text/NameList.h"
#include "text/NumberText.h"
#include "text/TextColumns.h"

#include <cmath>
#include <unordered_map>

namespace JqService {
namespace {

using namespace JqAlgorithm;
using namespace JqDomain;
using namespace JqIO;

constexpr double MarkerLineLength = 3.75; // one lane

template <class List>
List NotEmpty(List list, const std::string& message)
{
    Require(!list.empty(), message);
    return list;
}

HintcadProject ReadProject(const std::string& path)
{
    HintcadProject project = ReadHintcadProject(path);
    Require(project.ok, project.message);
    return project;
}

struct ComputedStations {
    std::vector<RoadStation> stations;
    std::string problem;
};

/// Empty when each element of the plan leads to the next.
std::string PlanProblem(const std::vector<PlanElement>& elements, const ChainEquations& equations)
{
    const auto gap = FindAlignmentGap(elements);
    return gap ? "平面线形不连续，请核对半径和缓和曲线：桩号 " +
                     FormatStationText(gap->station, equations) + " 处与下一线元相差 " +
                     JqShared::FormatFixedNumber(gap->distance, 2) + " 米，附近的坐标不可靠"
               : "";
}

/// Fills in the heights and returns what is doubtful about them. Without a readable profile they
/// are not numbers.
std::string FillDesignHeights(const HintcadProject& project, std::vector<RoadStation>& stations)
{
    const auto profile = ReadHintcadProfile(project.profileFilePath, project.chainEquations);
    for (RoadStation& station : stations) {
        const auto height = ProfileHeightAt(profile.segments, station.station);
        station.isOffProfile = !height;
        station.designHeight = profile.segments.empty() ? NAN : height.value_or(-1);
    }
    if (profile.segments.empty())
        return project.profileFilePath.empty()
                   ? "项目没有设置纵断面文件，没有设计高程"
                   : "读取纵断面文件失败，没有设计高程: " + project.profileFilePath;
    if (profile.hasHeightStep)
        return "纵断面含有高程断高，断高之后的设计高程未计入断高";
    return profile.crowdedCurve
               ? "纵断面设计有误，请核对竖曲线半径：桩号 " +
                     FormatStationText(*profile.crowdedCurve, project.chainEquations) +
                     " 处的竖曲线与相邻竖曲线重叠，附近的设计高程不可靠"
               : "";
}

ComputedStations ComputeStations(const std::string& projectPath, double interval, bool withHeights)
{
    const HintcadProject project = ReadProject(projectPath);
    const auto elements = ReadHintcadPlanElements(project.planFilePath);
    auto stations = NotEmpty(BuildStationList(elements, project.chainEquations, interval),
                             "读取平面文件失败: " + project.planFilePath);
    FillStationCoordinates(elements, stations);
    std::string problem = PlanProblem(elements, project.chainEquations);
    if (withHeights)
        if (const std::string more = FillDesignHeights(project, stations); !more.empty())
            problem += (problem.empty() ? "" : "\n") + more;
    return {std::move(stations), std::move(problem)};
}

RoadCountedTextResult SimplifyGroundLine(const SimplifyCrossSectionsRequest& request)
{
    const HintcadProject project = ReadProject(request.inputPath);
    auto points =
        NotEmpty(ReadHintcadGroundLine(project.groundLineFilePath, project.chainEquations),
                 "读取地面线文件失败: " + project.groundLineFilePath);
    for (const TerrainPoint& point : points)
        Require(WholeStationNumber(point.label).has_value(),
                "读取地面线文件失败: " + project.groundLineFilePath);
    const int before = points.size();
    ThinGroundLine(points, request.threshold, request.spacing, project.chainEquations);
    return {true, WriteHintcadGroundLine(points), before, int(points.size())};
}

RoadCountedTextResult SimplifySections(const SimplifyCrossSectionsRequest& request)
{
    auto sections =
        NotEmpty(ReadHintcadCrossSections(request.inputPath), "读取横断面文件失败或格式不正确");
    int before = 0, after = 0;
    for (CrossSection& section : sections) {
        for (auto* side : {&section.left, &section.right}) {
            before += side->size();
            ThinSide(*side, request.threshold);
            after += side->size();
        }
    }
    return {true, WriteHintcadCrossSections(sections), before, after};
}

/// The same for "A120" and "a120.000", and for "K1+020" and "k1+20.0": programs write one station
/// in different ways.
std::string StationKey(const std::string& text)
{
    const std::size_t start = text.find_last_not_of("0123456789.") + 1;
    const auto number = WholeStationNumber(text.substr(start));
    return number ? JqShared::AsciiUpper(text.substr(0, start)) +
                        JqShared::FormatFixedNumber(*number, 3)
                  : text;
}

struct MatchedSections {
    std::vector<CrossSection> sections;
    std::vector<std::string> doubtful = {}; // stations that the user should check
};

MatchedSections SectionsNamedBy(const std::vector<TerrainPoint>& points,
                                const std::vector<CrossSection>& sections)
{
    MatchedSections named;
    std::unordered_map<std::string, const CrossSection*> firstAt;
    for (const CrossSection& section : sections)
        if (!firstAt.emplace(StationKey(section.stationText), &section).second)
            named.doubtful.push_back(section.stationText);
    for (const TerrainPoint& point : points)
        if (const auto found = firstAt.find(StationKey(point.label)); found != firstAt.end())
            named.sections.push_back(*found->second);
    Require(!named.sections.empty(), "横断面中没有地面线上的桩号");
    return named;
}

/// Doubtful are the sections that get another station although both files hold the same ones: one
/// of them isn't in the road's order. Stations that are shifted, or numbered anew, are meant to
/// change.
MatchedSections WithStationsOf(const std::vector<TerrainPoint>& points,
                               std::vector<CrossSection> sections)
{
    Require(points.size() == sections.size(), "地面线与横断面桩号数量不一致，无法配对");
    const auto keyWithoutLetter = [](const std::string& station) {
        return StationKey(station.substr(StartsWithLetter(station)));
    };
    MatchedSections paired{std::move(sections)};
    std::vector<std::string> before, after;
    for (std::size_t i = 0; i < points.size(); ++i) {
        std::string& station = paired.sections[i].stationText;
        before.push_back(keyWithoutLetter(station));
        after.push_back(keyWithoutLetter(points[i].label));
        if (before.back() != after.back())
            paired.doubtful.push_back(station);
        station = points[i].label;
    }
    std::ranges::sort(before);
    std::ranges::sort(after);
    if (before != after)
        paired.doubtful.clear();
    return paired;
}

RoadStation ConvertStationThroughT47(RoadStation station, const T47Transformer& toGeodetic,
                                     const char* failure)
{
    const bool onAlignment = station.x != -1 || station.y != -1;
    UCoordinatePoint geodetic;
    bool converted = false;
    std::string reason;
    const auto convert = [&] {
        const double height = std::isnan(station.designHeight) ? 0 : station.designHeight;
        const char* fault = toGeodetic.Transform({station.x, station.y, height}, geodetic);
        Require(fault != OtherZoneMessage, OtherZoneMessage);
        converted = !fault;
    };
    if (!onAlignment || !JqShared::Attempt(&reason, convert) || !converted)
        ThrowRuntimeError(failure + station.stationText + (reason.empty() ? "" : "。" + reason));
    station.x = geodetic.x;
    station.y = geodetic.y;
    return station;
}

RoadStation MarkerLineEnd(RoadStation station)
{
    station.x += MarkerLineLength * std::sin(station.azimuth);
    station.y -= MarkerLineLength * std::cos(station.azimuth);
    return station;
}

RoadKmlContent ToGeodetic(const std::vector<RoadStation>& stations,
                          const T47ParameterSet& parameters, const RoadKmlParts& parts)
{
    constexpr auto Plane = CoordinateKind::Plane, Geodetic = CoordinateKind::Geodetic;
    const T47Transformer toGeodetic(parameters, Plane, Geodetic,
                                    LeadsBack(parameters, Plane, Geodetic));
    RoadKmlContent content{.parts = parts};
    for (const RoadStation& station : stations) {
        content.stationPoints.push_back(
            ConvertStationThroughT47(station, toGeodetic, "路线坐标转换失败，桩号: "));
        if (parts.markerLines)
            content.markerLinePairs.emplace_back(
                content.stationPoints.back(),
                ConvertStationThroughT47(MarkerLineEnd(station), toGeodetic,
                                         "标注线坐标转换失败，桩号: "));
    }
    return content;
}

} // namespace

StationCoordinatesResult
RoadSurveyService::StationCoordinates(const StationCoordinatesRequest& request)
{
    return Guarded<StationCoordinatesResult>([&] {
        auto [stations, problem] =
            ComputeStations(request.projectPath, request.interval, request.computeDesignHeight);
        std::string csv = WriteStationCsv(stations);
        return StationCoordinatesResult{true, std::move(stations), std::move(csv), problem};
    });
}

RoadCountedTextResult
RoadSurveyService::SimplifyCrossSections(const SimplifyCrossSectionsRequest& request)
{
    return Guarded<RoadCountedTextResult>([&] {
        return request.groundLine ? SimplifyGroundLine(request) : SimplifySections(request);
    });
}

RoadTextResult RoadSurveyService::OffsetStations(const OffsetStationsRequest& request)
{
    return Guarded<RoadTextResult>([&] {
        auto sections = NotEmpty(ReadHintcadCrossSections(request.inputPath), "读取横断面文件失败");
        for (CrossSection& section : sections) {
            const std::string letter =
                section.stationText.substr(0, StartsWithLetter(section.stationText));
            const auto number = WholeStationNumber(section.stationText);
            Require(number.has_value(), "读取横断面文件失败");
            section.stationText = letter + JqShared::FormatFixedNumber(*number + request.offset, 3);
        }
        return RoadTextResult{true, WriteHintcadCrossSections(sections)};
    });
}

RoadCountedTextResult RoadSurveyService::MatchStations(const MatchStationsRequest& request)
{
    return Guarded<RoadCountedTextResult>([&] {
        const auto sections =
            NotEmpty(ReadHintcadCrossSections(request.crossSectionPath), "读取横断面文件失败");
        const auto points = NotEmpty(ReadHintcadGroundLine(request.groundLinePath, {}),
                                     "读取地面线文件失败: " + request.groundLinePath);
        const auto [matched, doubtful] = request.thinByGroundLine
                                             ? SectionsNamedBy(points, sections)
                                             : WithStationsOf(points, sections);
        RoadCountedTextResult result{true, WriteHintcadCrossSections(matched), int(sections.size()),
                                     int(matched.size())};
        if (!doubtful.empty())
            result.message =
                "桩号 " + JqShared::ListNames(doubtful, "个") +
                (request.thinByGroundLine ? " 有重复的横断面，只保留先出现的，请核实"
                                          : " 的横断面改成了别的桩号，请核实两个文件的桩号顺序");
        return result;
    });
}

RoadTextResult RoadSurveyService::JdToRtkLineElements(const JdToRtkLineElementsRequest& request)
{
    return Guarded<RoadTextResult>([&] {
        HintcadProject project = ReadHintcadProject(request.inputPath);
        if (!project.ok)
            project = {.jdFilePath = request.inputPath};
        Require(!project.jdFilePath.empty(), "项目未设置交点文件(JD)");
        const auto route = NotEmpty(ReadHintcadIntersectionPoints(project.jdFilePath),
                                    "读取交点文件失败: " + project.jdFilePath);
        const auto points = TakePointsInRange(route, project.chainEquations, request);
        const auto gap = FindAlignmentGap(points);
        return RoadTextResult{
            true, WriteRtkLineElements(points, project.chainEquations),
            gap ? "按交点文件的线元推算到桩号 " +
                      FormatStationText(gap->station, project.chainEquations) +
                      "，与该处坐标相差 " + JqShared::FormatFixedNumber(gap->distance, 2) +
                      " 米，请勿用此手簿放样：请核对交点的半径，或按没有设曲线的转角分段生成"
                : ""};
    });
}

RoadTextResult RoadSurveyService::GenerateRoadKml(const GenerateRoadKmlRequest& request)
{
    return Guarded<RoadTextResult>([&] {
        Require(!request.t47Path.empty(), "请选择 T47 坐标参数文件");
        const bool needsHeights = request.computeHeight && request.parts.absoluteAltitude;
        auto [stations, problem] =
            ComputeStations(request.projectPath, request.interval, needsHeights);
        Require(!needsHeights || !std::isnan(stations.front().designHeight), problem);
        const auto file = T47ParameterService::LoadParameterFile(request.t47Path);
        Require(file.success, file.message.empty() ? "读取 T47 坐标参数失败" : file.message);
        if (request.limitRange) {
            Require(request.startStation <= request.endStation, "终点桩号不能小于起点桩号");
            std::erase_if(stations, [&](const RoadStation& station) {
                const double number = station.displayed.number;
                return number < request.startStation || number > request.endStation;
            });
        }
        Require(!stations.empty(), "指定范围内没有可输出的路线桩号");
        if (const auto offProfile = std::ranges::find(stations, true, &RoadStation::isOffProfile);
            needsHeights && offProfile != stations.end())
            ThrowRuntimeError("纵断面不含桩号 " + offProfile->stationText +
                              "，没有设计高程：请限定起止桩号，或取消海拔高模式");
        return RoadTextResult{
            true, WriteRoadKml(ToGeodetic(stations, file.parameters, request.parts)), problem};
    });
}

} // namespace JqService
