#include "road/RoadFileWriters.h"

#include "Errors.h"
#include "HugePages.h"
#include "road/StationText.h"
#include "text/NumberText.h"

#include <algorithm>

namespace JqIO {
namespace {

using namespace JqDomain;
using JqShared::AppendFixedNumber;
using JqShared::FormatFixedNumber;

void AppendSide(std::string& text, const std::vector<TerrainPoint>& side)
{
    text += "    " + std::to_string(side.size() - 1);
    for (std::size_t k = 1; k < side.size(); ++k) {
        AppendFixedNumber(text += "    ", side[k].position - side[k - 1].position, 3);
        AppendFixedNumber(text += "  ", side[k].elevation - side[k - 1].elevation, 3);
    }
    text += "\r\n";
}

std::string ElementLine(char type, double startRadius, double endRadius, double length, bool left)
{
    const auto radius = [](double r) {
        return IsInfiniteRadius(r) || r == -1 ? "-1" : FormatFixedNumber(r, 8);
    };
    if (length <= 0)
        return {};
    return type + (',' + radius(startRadius)) + ',' + radius(endRadius) + ',' +
           FormatFixedNumber(length, 8) + (left ? ",L\r\n" : ",R\r\n");
}

std::string ElementLines(const IntersectionPoint& p)
{
    const bool left = p.deflection < 0;
    return ElementLine('L', -1, -1, p.straightLength, true) +
           ElementLine('S', p.spiralInStartRadius, p.spiralInEndRadius, p.spiralInLength, left) +
           ElementLine('C', p.arcRadius, p.arcRadius, p.arcLength, left) +
           ElementLine('S', p.spiralOutStartRadius, p.spiralOutEndRadius, p.spiralOutLength, left);
}

double AzimuthAtRoadStart(const std::vector<IntersectionPoint>& points)
{
    if (points.size() < 2)
        return 0;
    const auto first = std::find_if(points.begin() + 1, points.end(),
                                    [](const auto& p) { return !ElementLines(p).empty(); });
    return first != points.end() && first->incomingAzimuth != 0 ? first->incomingAzimuth
                                                                : points[1].incomingAzimuth;
}

std::string ChainSection(const ChainEquations& equations)
{
    std::string text;
    for (int number = 1; const ChainEquation& equation : equations)
        text += "DL" + std::to_string(number++) + ',' + FormatFixedNumber(equation.backStation, 3) +
                ',' + FormatFixedNumber(equation.aheadStation, 3) + "\r\n";
    return text.empty() ? text : "$$$BCP$$$\r\n" + text + "***BCP***\r\n";
}

} // namespace

std::string WriteHintcadGroundLine(const std::vector<TerrainPoint>& points)
{
    std::string text = "HINTCAD5.83_DMX_SHUJU\r\n";
    for (const TerrainPoint& point : points)
        text += point.label + "    " + FormatFixedNumber(point.elevation, 3) + "\r\n";
    return text;
}

std::string WriteHintcadCrossSections(const std::vector<CrossSection>& sections)
{
    std::string text = "HINTCAD5.83_HDM_SHUJU\r\n";
    for (const CrossSection& section : sections) {
        text += section.stationText + "\r\n";
        AppendSide(text, section.left);
        AppendSide(text, section.right);
    }
    return text;
}

std::string WriteStationCsv(const std::vector<RoadStation>& stations)
{
    std::string text = "序号,桩号,X(北),Y(东),设计高H,地面高H,切线方位角\r\n";
    text.reserve(stations.size() * 80);
    JqShared::PreferHugePages(text);
    for (int number = 1; const RoadStation& station : stations) {
        text.append(std::to_string(number++)).append(",").append(station.stationText);
        for (const double value :
             {station.x, station.y, station.designHeight, station.groundHeight}) {
            text += ',';
            if (!std::isnan(value))
                AppendFixedNumber(text, value, 3);
        }
        AppendFixedNumber(text += ',', station.azimuth, 8);
        text += "\r\n";
    }
    return text;
}

std::vector<IntersectionPoint> TakePointsInRange(const std::vector<IntersectionPoint>& points,
                                                 const ChainEquations& equations,
                                                 const JdToRtkLineElementsRequest& range)
{
    using JqAlgorithm::NumberToContinuousStation;
    if (range.wholeRoute)
        return points;
    const double startStation = NumberToContinuousStation(range.startStation, equations);
    const double endStation = NumberToContinuousStation(range.endStation, equations);
    std::vector<IntersectionPoint> taken;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const IntersectionPoint& before = points[i > 0 ? i - 1 : 0];
        const double blockStart = i > 0 ? before.curveEndStation : before.curveStartStation;
        if (points[i].curveEndStation < startStation ||
            (range.endStation != 0 && blockStart > endStation))
            continue;
        if (taken.empty() && i > 0)
            taken.push_back({.curveEndStation = before.curveEndStation,
                             .curveEndX = before.curveEndX,
                             .curveEndY = before.curveEndY});
        taken.push_back(points[i]);
    }
    return taken;
}

std::string WriteRtkLineElements(const std::vector<IntersectionPoint>& points,
                                 const ChainEquations& equations)
{
    std::string elements;
    for (const IntersectionPoint& point : points)
        elements += ElementLines(point);
    JqShared::Require(!elements.empty(), "所选范围内没有可输出的线元");

    // "Lenth" is the controller's own spelling.
    const IntersectionPoint& start = points.front();
    return "X0,Y0,S0,Azi0\r\n" + FormatFixedNumber(start.curveEndX, 8) + ',' +
           FormatFixedNumber(start.curveEndY, 8) + ',' +
           FormatFixedNumber(
               JqAlgorithm::ToDisplayedStation(start.curveEndStation, equations).number, 8) +
           ',' + FormatFixedNumber(AzimuthAtRoadStart(points), 12) +
           "\r\n[Type{L,C,S},R1,R2{-1=infinity},Lenth,Direction{L,R}]\r\n" + elements +
           ChainSection(equations);
}

} // namespace JqIO
