#include "road/HintcadReaders.h"

#include "Errors.h"
#include "road/HintcadText.h"
#include "road/RoadAlignment.h"
#include "road/StationText.h"
#include "text/AngleText.h"
#include "text/TextFields.h"

#include <algorithm>

namespace JqIO {
namespace {

using namespace JqAlgorithm;
using namespace JqDomain;
using JqShared::Require;
using JqShared::TrimAsciiWhitespace;
using JqShared::TryParseWholeNumber;

std::string ResolveProjectFilePath(const std::string& path, const std::string& projectPath)
{
    const bool absolute = path.starts_with('/') || path.starts_with("\\\\") ||
                          path.find(":\\") != path.npos || path.find(":/") != path.npos;
    if (path.empty() || absolute)
        return path;
    const std::string folder = projectPath.substr(0, projectPath.find_last_of("\\/") + 1);
    return folder + path.substr(path.starts_with(".\\") || path.starts_with("./") ? 2 : 0);
}

/// A count, then that many steps of offset and height.
std::optional<std::vector<TerrainPoint>> ParseSide(std::string_view line)
{
    const Tokens values(line);
    if (StartsWithLetter(values.text(1)))
        return {}; // the next station: the line of this side is missing
    std::vector<TerrainPoint> side(1);
    for (int k = 1; k <= values.number(1); ++k) {
        double across = 0, up = 0;
        if (!TryParseWholeNumber(values.text(2 * k), across) ||
            !TryParseWholeNumber(values.text(2 * k + 1), up))
            return {};
        side.push_back({side.back().position + across, side.back().elevation + up});
    }
    return side;
}

IntersectionPoint ReadIntersectionPoint(HintcadLines& lines)
{
    const auto after = [&](double skipped) {
        lines.skip(skipped);
        return Tokens(lines.next());
    };
    const Tokens lengths = after(1), tangent = after(0);
    lines.skip(after(1).number(1));
    const Tokens spiralIn = after(1), arc = after(2), spiralOut = after(2), end = after(0);
    lines.skip(1);
    return {.straightLength = std::abs(tangent.number(5)),
            .spiralInLength = std::abs(lengths.number(2)),
            .arcLength = std::abs(lengths.number(6)),
            .spiralOutLength = std::abs(lengths.number(9)),
            .deflection = tangent.number(2),
            .incomingAzimuth = tangent.number(3),
            .curveStartStation = tangent.number(6),
            .curveEndStation = tangent.number(10),
            .curveEndX = end.number(5),
            .curveEndY = end.number(6),
            .spiralInStartRadius = spiralIn.number(5),
            .spiralInEndRadius = spiralIn.number(6),
            .arcRadius = arc.number(5),
            .spiralOutStartRadius = spiralOut.number(5),
            .spiralOutEndRadius = spiralOut.number(6)};
}

} // namespace

HintcadProject ReadHintcadProject(const std::string& path)
{
    const std::string text = ReadLocalTextFile(path);
    if (text.empty())
        return {.message = "无法打开 PRJ 文件: " + path};

    HintcadProject project;
    std::string* const files[] = {&project.planFilePath, &project.jdFilePath,
                                  &project.groundLineFilePath, &project.profileFilePath};
    for (const std::string_view line : JqShared::SplitNonEmptyLines(text)) {
        const std::size_t equals = line.find('=');
        if (equals == line.npos)
            continue;
        const std::string_view key = line.substr(0, line.find_first_not_of("0123456789"));
        const std::string value = TrimAsciiWhitespace(line.substr(equals + 1));
        if (key.size() == 3 && key >= "101" && key <= "104")
            *files[key[2] - '1'] = ResolveProjectFilePath(value, path);
        else if (const auto split = value.find('=');
                 key.size() >= 3 && key[0] == '4' && split != value.npos)
            project.chainEquations.push_back(
                {ParseStationText(value),
                 ParseStationText(TrimAsciiWhitespace(value.substr(split + 1)))});
    }
    project.ok = !project.planFilePath.empty();
    project.message = project.ok ? "" : "项目没有设置平面文件";
    return project;
}

std::vector<TerrainPoint> ReadHintcadGroundLine(const std::string& path,
                                                const ChainEquations& equations)
{
    HintcadLines lines(path, "DMX_SHUJU");
    std::vector<TerrainPoint> points;
    for (Tokens values(lines.nextNotBlank()); !lines.ranOut();
         values = Tokens(lines.nextNotBlank()))
        points.push_back({ToContinuousStation(values.text(1), equations), values.number(2),
                          std::string(values.text(1))});
    return points;
}

std::vector<CrossSection> ReadHintcadCrossSections(const std::string& path)
{
    HintcadLines lines(path, "HDM_SHUJU");
    std::vector<CrossSection> sections;
    for (;;) {
        const std::string station = TrimAsciiWhitespace(lines.nextNotBlank());
        const auto left = ParseSide(lines.nextNotBlank());
        if (lines.ranOut())
            return sections;
        const auto right = ParseSide(lines.nextNotBlank());
        Require(left && right && !lines.ranOut(),
                "读取横断面文件失败：桩号 " + station + " 的左侧或右侧数据缺失或不全");
        sections.push_back({station, *left, *right});
    }
}

std::vector<PlanElement> ReadHintcadPlanElements(const std::string& path)
{
    HintcadLines lines(path, "PM_SHUJU");
    const double count = Tokens(lines.next()).number(1);
    lines.skip(1);
    std::vector<PlanElement> elements;
    for (int read = 1; read <= count; ++read) {
        const Tokens shape(lines.next()), place(lines.next()), run(lines.next());
        if (lines.ranOut())
            break;
        double turn = 0;
        if (!TryParseWholeNumber(shape.text(1), turn))
            return {};
        const int length = shape.count() >= 7 ? 3 : 2; // programs write a 0 before it
        if (std::abs(shape.number(length)) <= 0.001)
            continue;
        if (!elements.empty())
            elements.back().endStation = run.number(1);
        elements.push_back({turn == -1 ? -1 : 1, std::abs(shape.number(length)),
                            shape.number(length + 1), shape.number(length + 2),
                            shape.number(length + 3), std::string(shape.text(length + 4)),
                            place.number(1), place.number(2), place.number(5), place.number(6),
                            run.number(1), run.number(2), run.number(3), run.number(4)});
    }
    return elements;
}

std::vector<IntersectionPoint> ReadHintcadIntersectionPoints(const std::string& path)
{
    HintcadLines lines(path, "PM_SHUJU_JD");
    const double count = Tokens(lines.next()).number(1);
    std::vector<IntersectionPoint> points;
    while (points.size() + 1 <= count) {
        const IntersectionPoint point = ReadIntersectionPoint(lines);
        if (lines.ranOut())
            break;
        points.push_back(point);
    }
    return points;
}

HintcadProfile ReadHintcadProfile(const std::string& path, const ChainEquations& equations)
{
    HintcadLines lines(path, "ZDM_SHUJU");
    const int numbered = lines.header().find("HINTCAD9.00_ZDM_SHUJU") != std::string::npos;
    const double count = Tokens(lines.next()).number(1);
    std::vector<VerticalIntersection> points;
    bool hasHeightStep = false;
    while (points.size() + 1 <= count) {
        const Tokens values(lines.nextNotBlank());
        if (lines.ranOut())
            break;
        const std::string_view station = values.text(1 + numbered);
        if (!WholeStationNumber(station))
            return {}; // K1+100 would stand at 1
        points.push_back({ToContinuousStation(station, equations), values.number(2 + numbered),
                          values.number(3 + numbered)});
        hasHeightStep |= values.number(4 + numbered) != 0 || values.number(5 + numbered) != 0;
    }
    std::ranges::stable_sort(points, {}, &VerticalIntersection::station); // some were added later
    const auto segments = BuildProfile(points, !lines.ranOut());
    return {segments, hasHeightStep, FindCrowdedCurve(segments)};
}

} // namespace JqIO
