#include "road/RoadAlignment.h"

#include "HugePages.h"
#include "road/StationText.h"

#include <algorithm>
#include <numbers>

namespace JqAlgorithm {
namespace {

using namespace JqDomain;
using std::numbers::pi;

constexpr double SnapDistance = 0.0015;
constexpr double SameStation = 0.0005; // two texts would be equal
constexpr double ShortestSegment = 0.001;
constexpr double MostStations = 5e6;
constexpr double MostDistance = 0.05; // between an element's end and the next one's start

/// A way from a point: along its azimuth, to its right, and the turn to the right.
struct Step {
    double along = 0, across = 0, turn = 0;
};

AlignmentPoint Advance(const AlignmentPoint& from, const Step& step)
{
    const double c = std::cos(from.azimuth), s = std::sin(from.azimuth);
    return {from.x + step.along * c - step.across * s, from.y + step.along * s + step.across * c,
            from.azimuth + step.turn};
}

Step ArcStep(double length, double radius, int side)
{
    const double angle = length / radius;
    return {radius * std::sin(angle), side * radius * (1 - std::cos(angle)), side * angle};
}

/// Along a curve that starts with `curvature`, which changes by `change` a metre. Gauss's rule is
/// used because the clothoid's series, taken from its far-off origin, misses the egg curve of a
/// loop ramp by decimetres.
Step SpiralStep(double length, double curvature, double change, int side)
{
    constexpr std::pair<double, double> NodesAndWeights[] = {
        {0.5 - 0.4305681557970263, 0.1739274225687269},
        {0.5 - 0.1699905217924281, 0.3260725774312731},
        {0.5 + 0.1699905217924281, 0.3260725774312731},
        {0.5 + 0.4305681557970263, 0.1739274225687269}};
    constexpr double MostTurnOfPieceRad = 0.25, MostPieces = 100;
    const auto turnAt = [&](double s) { return side * s * (curvature + change * s / 2); };
    const double mostTurn = length * (std::abs(curvature) + std::abs(change) * length);
    const int pieces = 1 + int(std::fmin(mostTurn / MostTurnOfPieceRad, MostPieces));
    const double piece = length / pieces;
    Step step{.turn = turnAt(length)};
    for (int i = 0; i < pieces; ++i) {
        for (const auto& [node, weight] : NodesAndWeights) {
            const double turn = turnAt((i + node) * piece);
            step.along += weight * piece * std::cos(turn);
            step.across += weight * piece * std::sin(turn);
        }
    }
    return step;
}

/// A spiral that runs out into a straight is walked backwards from there.
AlignmentPoint EvaluateSpiral(const PlanElement& e, double station)
{
    const double change = 1 / (e.spiralParameter * e.spiralParameter);
    const double distance = station - e.startStation;
    const int side = e.turn == -1 ? -1 : 1;
    const AlignmentPoint start{e.startX, e.startY, e.startAzimuth};
    if (IsInfiniteRadius(e.startRadius))
        return Advance(start, SpiralStep(distance, 0, change, side));
    if (!IsInfiniteRadius(e.endRadius))
        return Advance(start, SpiralStep(distance, 1 / e.startRadius,
                                         e.endRadius < e.startRadius ? change : -change, side));
    AlignmentPoint point = Advance({e.endX, e.endY, e.endAzimuth + pi},
                                   SpiralStep(e.endStation - station, 0, change, -side));
    point.azimuth += pi;
    return point;
}

class StationLister {
public:
    StationLister(const ChainEquations& equations, double interval)
        : m_equations(equations), m_interval(interval)
    {
    }

    void Add(double station)
    {
        if (stations.empty())
            JqShared::PreferHugePages(stations);
        const DisplayedStation shown = ToDisplayedStation(station, m_equations);
        stations.push_back({FormatStationText(shown, m_equations), station, shown});
    }

    /// False when there would be too many.
    bool AddInside(const PlanElement& element)
    {
        DisplayedStation from = ToDisplayedStation(element.startStation, m_equations);
        const DisplayedStation end = ToDisplayedStation(element.endStation, m_equations);
        const bool halved = element.typeCode == "3" && from.section == end.section;
        while (from.section < end.section) {
            const ChainEquation& equation = m_equations[from.section];
            if (!AddMultiples(from, equation.backStation, false))
                return false;
            if (equation.backStation > from.number + SameStation)
                Add(from.section, equation.backStation);
            from = {from.section + 1, equation.aheadStation};
        }
        return AddMultiples(from, end.number, halved);
    }

    std::vector<RoadStation> stations;

private:
    /// Computed at the three decimals that its text shows.
    void Add(int section, double number)
    {
        const DisplayedStation shown{section, std::round(number * 1000) / 1000};
        stations.push_back({FormatStationText(shown, m_equations),
                            ToContinuousStation(shown, m_equations), shown});
    }

    bool AddMultiples(const DisplayedStation& from, double to, bool withMidpoint)
    {
        const double first = std::floor((from.number + SameStation) / m_interval) + 1;
        const double count = std::ceil((to - SameStation) / m_interval) - first;
        if (!(count + stations.size() <= MostStations))
            return false;
        const double midpoint = (from.number + to) / 2;
        for (int i = 0; i < count; ++i) {
            const double number = (first + i) * m_interval;
            Add(from.section, number);
            if (withMidpoint && midpoint > number + SameStation &&
                midpoint < number + m_interval - SameStation)
                Add(from.section, midpoint);
        }
        return true;
    }

    const ChainEquations& m_equations;
    double m_interval;
};

double Curvature(double radius)
{
    return IsInfiniteRadius(radius) || radius == 0 || radius == -1 ? 0 : 1 / std::abs(radius);
}

double Grade(const VerticalIntersection& from, const VerticalIntersection& to)
{
    return (to.elevation - from.elevation) / (to.station - from.station);
}

double HeightOn(const ProfileSegment& segment, double station)
{
    const double distance = station - segment.startStation;
    const double bend = segment.radius > 0 ? distance * distance / (2 * segment.radius) : 0;
    return segment.startElevation + segment.gradeIn * distance +
           (segment.gradeOut > segment.gradeIn ? bend : -bend);
}

} // namespace

AlignmentPoint EvaluatePlanElement(const PlanElement& element, double station)
{
    const AlignmentPoint start{element.startX, element.startY, element.startAzimuth};
    const double distance = station - element.startStation;
    const bool evenRadius = element.startRadius == element.endRadius;
    AlignmentPoint point;
    if (element.typeCode == "1")
        point = Advance(start, {distance});
    else if (element.typeCode == "3" || (evenRadius && !IsInfiniteRadius(element.startRadius)))
        point = Advance(start, ArcStep(distance, element.startRadius, element.turn == -1 ? -1 : 1));
    else
        point = EvaluateSpiral(element, station);
    point.azimuth -= 2 * pi * std::floor(point.azimuth / (2 * pi));
    return point;
}

std::optional<AlignmentPoint> LocatePlanElement(const std::vector<PlanElement>& elements,
                                                double station)
{
    if (elements.empty())
        return {};
    const double start = elements.front().startStation, end = elements.back().endStation;
    if (station < start - SnapDistance || station > end + SnapDistance)
        return {};
    station = std::min(std::max(station, start), end);
    const auto element = std::ranges::lower_bound(elements, station, {}, &PlanElement::endStation);
    if (element == elements.end() || station < element->startStation)
        return {};
    const AlignmentPoint point = EvaluatePlanElement(*element, station);
    return std::isfinite(point.x + point.y) ? std::optional(point) : std::nullopt;
}

std::optional<AlignmentGap> FindAlignmentGap(const std::vector<PlanElement>& elements)
{
    for (std::size_t i = 1; i < elements.size(); ++i) {
        const PlanElement& next = elements[i];
        const AlignmentPoint end = EvaluatePlanElement(elements[i - 1], next.startStation);
        const double distance = std::hypot(end.x - next.startX, end.y - next.startY);
        if (distance > MostDistance)
            return AlignmentGap{next.startStation, distance};
    }
    return std::nullopt;
}

std::optional<AlignmentGap> FindAlignmentGap(const std::vector<IntersectionPoint>& points)
{
    constexpr double LeastBendRad = 0.001; // more than rounded lengths turn a curve
    std::optional<double> heading;
    for (std::size_t i = 1; i < points.size(); ++i) {
        const IntersectionPoint& p = points[i];
        if (p.incomingAzimuth > 7)
            return std::nullopt; // not in radians; a book takes it as it stands
        const double bend = std::remainder(p.incomingAzimuth - heading.value_or(0), 2 * pi);
        const bool isLost = heading && std::abs(bend) > LeastBendRad;
        AlignmentPoint end{points[i - 1].curveEndX, points[i - 1].curveEndY,
                           isLost ? *heading : p.incomingAzimuth};
        const auto walk = [&](double length, double startRadius, double endRadius) {
            if (length <= 0)
                return;
            const double from = Curvature(startRadius), to = Curvature(endRadius);
            end = Advance(
                end, SpiralStep(length, from, (to - from) / length, p.deflection < 0 ? -1 : 1));
            heading = end.azimuth;
        };
        walk(p.straightLength, InfiniteRadius, InfiniteRadius);
        walk(p.spiralInLength, p.spiralInStartRadius, p.spiralInEndRadius);
        walk(p.arcLength, p.arcRadius, p.arcRadius);
        walk(p.spiralOutLength, p.spiralOutStartRadius, p.spiralOutEndRadius);
        const bool hasEnd = p.curveEndX != 0 || p.curveEndY != 0;
        const double distance = std::hypot(end.x - p.curveEndX, end.y - p.curveEndY);
        if (hasEnd && distance > MostDistance)
            return AlignmentGap{p.curveEndStation, distance};
    }
    return std::nullopt;
}

std::vector<RoadStation> BuildStationList(const std::vector<PlanElement>& elements,
                                          const ChainEquations& equations, double interval)
{
    if (elements.empty() || !(interval > 0))
        return {};
    StationLister list(equations, interval);
    const double steps = (elements.back().endStation - elements.front().startStation) / interval;
    list.stations.reserve((steps > 0 ? std::min(steps, 4e6) : 0) + 2 * elements.size());
    for (const PlanElement& element : elements) {
        list.Add(element.startStation);
        if (!list.AddInside(element))
            return {};
    }
    list.Add(elements.back().endStation - 0.001);
    return std::move(list.stations);
}

void FillStationCoordinates(const std::vector<PlanElement>& elements,
                            std::vector<RoadStation>& stations)
{
    for (RoadStation& station : stations) {
        const AlignmentPoint point =
            LocatePlanElement(elements, station.station).value_or(AlignmentPoint{-1, -1});
        station.x = point.x;
        station.y = point.y;
        station.azimuth = point.azimuth;
    }
}

std::vector<ProfileSegment> BuildProfile(std::vector<VerticalIntersection> points, bool reachesEnd)
{
    const auto tooClose = [](const auto& kept, const auto& next) {
        return next.station - kept.station < ShortestSegment;
    };
    points.erase(std::unique(points.begin(), points.end(), tooClose), points.end());
    if (points.size() < 2)
        return {};

    std::vector<ProfileSegment> profile;
    VerticalIntersection reached = points.front();
    for (std::size_t k = 1; k + 1 < points.size(); ++k) {
        const auto [station, elevation, radius] = points[k];
        const double in = Grade(points[k - 1], points[k]), out = Grade(points[k], points[k + 1]);
        const double tangent = std::abs((out - in) * radius / 2);
        if (station - tangent - reached.station > ShortestSegment)
            profile.push_back({reached.station, station - tangent, reached.elevation, in, in});
        else if (!profile.empty()) // no gap for a station to fall into
            profile.back().endStation = std::max(profile.back().endStation, station - tangent);
        if (2 * tangent > ShortestSegment)
            profile.push_back({station - tangent, station + tangent, elevation - tangent * in, in,
                               out, std::abs(radius)});
        reached = {station + tangent, elevation + tangent * out};
    }
    const double lastGrade = Grade(points[points.size() - 2], points.back());
    if (reachesEnd && points.back().station - reached.station > ShortestSegment)
        profile.push_back({reached.station, points.back().station + 100, reached.elevation,
                           lastGrade, lastGrade});
    return profile;
}

std::optional<double> FindCrowdedCurve(const std::vector<ProfileSegment>& profile)
{
    constexpr double MostJump = 0.01;
    for (std::size_t i = 1; i < profile.size(); ++i) {
        const ProfileSegment &before = profile[i - 1], &after = profile[i];
        const double station = before.endStation;
        const ProfileSegment& curve = after.radius > 0 ? after : before;
        if (std::abs(HeightOn(after, station) - HeightOn(before, station)) > MostJump)
            return (curve.startStation + curve.endStation) / 2;
    }
    return std::nullopt;
}

std::optional<double> ProfileHeightAt(const std::vector<ProfileSegment>& profile, double station)
{
    const auto segment =
        std::ranges::upper_bound(profile, station, {}, &ProfileSegment::endStation);
    if (segment == profile.end() || station < segment->startStation - SnapDistance)
        return std::nullopt;
    return HeightOn(*segment, station);
}

} // namespace JqAlgorithm
