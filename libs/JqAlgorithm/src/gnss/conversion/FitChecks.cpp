#include "gnss/conversion/FitChecks.h"

#include "AngleUnits.h"
#include "ErrorText.h"
#include "coordinates/CoordinateCells.h"
#include "coordinates/LegacyT47ParameterAlgorithm.h"
#include "coordinates/MeridianOfEasting.h"
#include "coordinates/ParameterFitting.h"
#include "coordinates/PointTables.h"
#include "coordinates/TableLayout.h"
#include "coordinates/TargetPlaneTransform.h"
#include "gnss/LocalFrame.h"
#include "gnss/conversion/CommonPointFit.h"
#include "text/NameList.h"
#include "text/NumberText.h"

namespace JqAlgorithm::Gnss {

using namespace JqDomain;
using namespace JqDomain::Gnss;

namespace {

KnownTargets TargetsOf(const std::vector<CommonPointRow>& rows, CommonPointFitKind kind)
{
    KnownTargets targets;
    for (const CommonPointRow& row : rows) {
        const auto north = ReadNumberCell(row.Target(0)), east = ReadNumberCell(row.Target(1));
        const double height =
            kind == CommonPointFitKind::Height ? ReadNumberCell(row.Target(2)).value_or(0) : 0;
        if (TakesPart(row, kind) && north && east)
            targets[row.Name()] = {*north, *east, height};
    }
    return targets;
}

/// What has changed since the fit: known points, or at least the network.
std::string DescribeChange(const std::vector<CommonPointRow>& before,
                           const std::vector<CommonPointRow>& now)
{
    std::set<std::string> names;
    for (const auto kind : {CommonPointFitKind::Plane, CommonPointFitKind::Height}) {
        std::vector<KnownTargets::value_type> changed;
        std::ranges::set_symmetric_difference(TargetsOf(before, kind), TargetsOf(now, kind),
                                              std::back_inserter(changed));
        for (const auto& [name, target] : changed)
            names.insert(name);
    }
    return names.empty()
               ? "控制点或网有改动"
               : "已知点 " + JqShared::ListNames({names.begin(), names.end()}, "点") + " 有改动";
}

std::string DescribeOldFit(const KnownTargets& left, CommonPointFitKind kind)
{
    std::vector<std::string> names;
    for (const auto& [name, target] : left)
        names.push_back(name);
    const bool isPlane = kind == CommonPointFitKind::Plane;
    return std::string(isPlane ? "参加平面" : "参加高程") + "拟合的已知点" +
           (names.empty() ? "一个不剩" : "只剩 " + JqShared::ListNames(names, "点")) +
           "，不够重新计算：成果的" + (isPlane ? " X、Y " : "高程 H ") +
           "仍按原来的参数换算，已删除或取消勾选的点还在起作用。请增加或勾选已知点" +
           (isPlane || left.size() < 2 ? "" : "，或在“高程拟合”页改选“固定差”") +
           "，再重新计算并应用";
}

std::map<std::string, FitHold> FindHolds(const Project& project, CommonPointFitKind kind,
                                         const KnownTargets& fitted,
                                         std::span<const CoordinateRow> rows)
{
    if (fitted.empty())
        return {};
    KnownTargets places = fitted;
    for (const CoordinateRow& row : rows) {
        if (row.adjusted && row.plane) // known ones may be wrong
            places[row.name] = {(*row.plane)[0], (*row.plane)[1]};
    }
    FitValues fittedPlaces, allPlaces;
    for (const auto& [name, place] : places) {
        allPlaces.emplace_back(place[0], place[1]);
        if (fitted.contains(name))
            fittedPlaces.push_back(allPlaces.back());
    }
    const bool isPlane = kind == CommonPointFitKind::Plane;
    const auto leverages = FitLeverages(fittedPlaces, allPlaces,
                                        isPlane ? ShiftTurnAndScale
                                                : HeightTermCount(project.projection.forward.Type));
    // Two heights differ by the geoid's slope, too, which only a third one tells.
    const bool isUnchecked = !isPlane && fitted.size() < 3;
    std::map<std::string, FitHold> holds;
    for (std::size_t i = 0; const auto& [name, place] : places) {
        const bool tookPart = fitted.contains(name);
        holds[name] = {tookPart && isUnchecked ? 1 : leverages[i], tookPart};
        ++i;
    }
    return holds;
}

/// By how much the fitted height there can be off, if `error` is what centimetres in the known ones
/// make of it. What the fit gives between it and them is compared with what a geoid can do.
double HeightErrorOverGeoid(double error, const CoordinateRow& there,
                            std::span<const CoordinateRow> known)
{
    constexpr double SteepestGeoid = 3e-4; // none rises more
    const auto undulation = [](const CoordinateRow& row) {
        return row.height.value_or(NAN) - row.targetHeight.value_or(NAN);
    };
    double least = 0, most = HUGE_VAL;
    for (const CoordinateRow& row : known) {
        const auto [north, east] = *row.plane;
        const double distance = std::hypot(north - (*there.plane)[0], east - (*there.plane)[1]);
        const double rise = std::abs(undulation(there) - undulation(row));
        least = std::fmax(least, rise - SteepestGeoid * distance); // a known one is wrong
        most = std::fmin(most, rise + SteepGeoid * distance);
    }
    return std::max(least, std::min(error, most));
}

} // namespace

// Two points fit at any turn and scale, and between the planes of two meridians only centimetres
// are left. The network would be turned by the angle between these.
std::string FindFitDoubt(const Project& project, const PlaneFitParameters& fit)
{
    TextRows rows;
    for (const CommonPointRow& row : project.coordinateParameterRows) {
        if (TakesPart(row, CommonPointFitKind::Plane))
            rows.emplace_back(row.texts.begin(), row.texts.end());
    }
    for (const auto& [side, column] : {std::pair("目标", 4), std::pair("源", 1)}) {
        if (HasEastFirst(rows, column))
            return std::string(side) + "坐标的 X、Y 两列可能颠倒：应先北、后东。请核对共同点。";
    }
    if (DetectCoordinatePairKind(rows[0][1], rows[0][2]) == CoordinatePairKind::Geodetic) {
        const double meridian = project.projection.centralMeridian;
        const auto place = ReadPoint(rows[0], 1, {.heightOptional = true}).point;
        const auto easting = ReadNumberCell(rows[0][5]).value_or(NAN);
        const auto known = MeridianOfKnownEasting(place.x, place.y, easting, meridian);
        const double turn = (known.value_or(meridian) - meridian) * RadiansPerDegree *
                            std::sin(place.x * RadiansPerDegree);
        if (std::abs(fit.Ra - turn) < std::abs(turn) / 2)
            return "目标坐标在中央子午线 " + JqShared::FormatShortestNumber(*known) +
                   "° 的平面上，“投影”页设置的是 " + JqShared::FormatShortestNumber(meridian) +
                   "°。请核对后重新计算。";
    }
    return StretchesLengths(fit) ? "尺度与 1 相差过大，请核对共同点的点名和目标坐标。" : "";
}

std::string FindOutdatedFit(const Project& project)
{
    constexpr double LargestChange = 0.01; // metres
    Project now;
    now.projection = project.projection;
    now.sourceEllipsoid = project.sourceEllipsoid;
    now.coordinateParameterRows = PresentCommonPoints(project);
    for (const auto kind : {CommonPointFitKind::Plane, CommonPointFitKind::Height}) {
        if (!UsesFit(project, kind))
            continue;
        if (const auto fit = ConvertParametersFromTable(now, kind); fit.success)
            TakeFit(fit.parameters.forward, kind, now.projection.forward);
        else if (!TargetsOf(project.coordinateParameterRows, kind).empty())
            return DescribeOldFit(TargetsOf(now.coordinateParameterRows, kind), kind);
    }
    if (now.projection == project.projection)
        return {};
    const TargetPlaneTransform before(project.projection), after(now.projection);
    double largest = LargestChange;
    std::string worst;
    for (const ControlPoint& control : project.controls) {
        (void)JqShared::Attempt(nullptr, [&] { // it may lie beyond the plane
            const auto xyz = ToPoint(control.coordinate);
            const auto [dx, dy, dH] = ToTriple(after(xyz)) - ToTriple(before(xyz));
            if (const double moved = std::max(std::hypot(dx, dy), std::abs(dH)); moved > largest) {
                largest = moved;
                worst = control.id;
            }
        });
    }
    if (worst.empty())
        return {};
    return "求转换参数之后，" +
           DescribeChange(project.coordinateParameterRows, now.coordinateParameterRows) + "，" +
           worst + " 的坐标因此相差 " + JqShared::FormatFixedNumber(largest, 3) +
           " m。请到“坐标系统”的“参数计算”页重新计算并应用";
}

FittedPoints FindFittedPoints(const Project& project, CommonPointFitKind kind,
                              std::span<const CoordinateRow> rows)
{
    if (!UsesFit(project, kind))
        return {};
    const auto points = PresentCommonPoints(project);
    FittedPoints fitted{.targets = TargetsOf(points, kind)};
    fitted.holds = FindHolds(project, kind, fitted.targets, rows);
    for (const CommonPointRow& point : points) {
        if (FollowsControlPoint(point) && TakesPart(point, kind))
            fitted.positions.insert(point.Name());
    }
    return fitted;
}

bool LeavesHeightsAlone(const GaussProjectionSettings& system)
{
    const PlaneFitParameters heights = WithoutFourParameters(EffectiveFit(system));
    return HasTargetConversion(system) && heights == PlaneFitParameters{.Type = heights.Type};
}

bool HasLevelHeights(const Project& project)
{
    const GaussProjectionSettings& system = project.projection;
    return LeavesHeightsAlone(system) || (HasTargetConversion(system) &&
                                          EffectiveFit(system).Type == HeightFittingType::Constant);
}

FitReach FindFitReach(const Project& project, CommonPointFitKind kind,
                      std::span<const CoordinateRow> rows)
{
    const bool isPlane = kind == CommonPointFitKind::Plane;
    const auto holds = FindFittedPoints(project, kind, rows).holds;
    std::vector<CoordinateRow> known;
    std::ranges::copy_if(rows, std::back_inserter(known), [&](const CoordinateRow& row) {
        return row.adjusted && row.plane && !holds.empty() && holds.at(row.name).tookPart;
    });
    const auto errorAt = [&](const CoordinateRow& row) {
        const auto hold = holds.find(row.name);
        if (hold == holds.end() || !row.plane)
            return 0.;
        const double error = KnownSigma * std::sqrt(hold->second.leverage);
        return isPlane || error < FitReach::Weak ? error : HeightErrorOverGeoid(error, row, known);
    };
    const auto weakest = std::ranges::max_element(rows, {}, errorAt);
    if (weakest == rows.end())
        return {};
    const double error = errorAt(*weakest);
    return {error, std::string(isPlane ? "参加平面" : "参加高程") + "拟合的共同点离 " +
                       weakest->name + " 较远或分布不足，那一带的" +
                       (isPlane ? " X、Y " : "高程 H ") + "可能偏差 " +
                       JqShared::FormatFixedNumber(error, 1) + " m：请在那里增加已知点"};
}

} // namespace JqAlgorithm::Gnss
