#include "gnss/conversion/ResultWarnings.h"

#include "AngleUnits.h"
#include "FindRecord.h"
#include "gnss/LocalFrame.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/conversion/FitChecks.h"
#include "gnss/quality/CoordinateListings.h"
#include "text/NameList.h"
#include "text/NumberText.h"

#include <cmath>
#include <set>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

/// Between two latitudes and longitudes, in metres, if they are near one another.
double LevelDistance(const Triple& left, const Triple& right)
{
    constexpr double MetresPerDegree = 111000;
    const double parallel = std::cos(RadiansPerDegree * left[0]);
    return MetresPerDegree * std::hypot(left[0] - right[0], parallel * (left[1] - right[1]));
}

/// What good heights of short sessions may differ by.
double LargestHonestDifferenceMm(double lengthM)
{
    return 50 + 3e-3 * lengthM;
}

double AcrossMm(const QualityCheckItem& repeat)
{
    const double all = std::hypot(repeat.component1Mm, repeat.component2Mm, repeat.component3Mm);
    return std::sqrt(std::max(0., all * all - repeat.totalMm * repeat.totalMm));
}

std::string DescribeAntennaSlips(const NetworkInput& input, const QualityCheckSet& checks)
{
    std::set<std::string> common; // the stations at which all such sides end
    std::string worst;
    int count = 0;
    double largest = 0;
    for (const QualityCheckItem& item : checks.items) {
        if (item.kind != QualityCheckKind::RepeatedBaseline || item.baselineIds.empty() ||
            StatusOf(item) != QualityStatus::Passed ||
            AcrossMm(item) <= LargestHonestDifferenceMm(item.meanLengthM))
            continue;
        const auto found =
            std::ranges::find(input.baselines, item.baselineIds.front(), &Baseline::id);
        if (found == input.baselines.end())
            continue;
        const Baseline* line = *found;
        if (count++ == 0) {
            common = {line->from, line->to};
        } else {
            std::erase_if(common,
                          [&](const auto& name) { return name != line->from && name != line->to; });
        }
        if (AcrossMm(item) > largest) {
            largest = AcrossMm(item);
            worst = item.name;
        }
    }
    if (count == 0)
        return {};
    std::string where = "重复基线 " + worst + ' ';
    if (common.size() == 1)
        where = *common.begin() + " 的重复基线";
    else if (count > 1)
        where += "等 " + std::to_string(count) + " 条";
    return where + "在不同时段相差达 " + JqShared::FormatFixedNumber(largest / 1000, 3) +
           " m，长度却相符：多半是某个时段的天线高或对中有误，请核对";
}

/// How far a known value and an adjusted one may lie apart.
double LargestDifference(double knownSigma, double sigma)
{
    return 3 * std::hypot(knownSigma, sigma);
}

constexpr double KnownPlaceSigma = 0.032, KnownHeightSigma = 0.04; // metres

/// Known values and a list of coordinates, by one kind of coordinate.
struct Comparison {
    const char* what;
    double knownSigma;
    int count = 0;
    std::vector<std::string> misfits{};
    double largest = 0;

    void Add(const CoordinateRow& row, double difference, double sigma)
    {
        ++count;
        if (std::abs(difference) <= LargestDifference(knownSigma, sigma))
            return;
        misfits.push_back(row.name);
        largest = std::max(largest, std::abs(difference));
    }
};

double PlaneDistance(const std::array<double, 2>& left, const std::array<double, 2>& right)
{
    return std::hypot(left[0] - right[0], left[1] - right[1]);
}

/// North and east of ticked control points, and of what else tells the parameters.
FittedPlaces KnownPlaces(const Project& project)
{
    FittedPlaces places = FindFittedPlaces(project, CommonPointFitKind::Plane);
    for (const ControlPoint& control : project.controls) {
        if (control.FitsPlane())
            places[control.id] = {control.target[0], control.target[1]};
    }
    return places;
}

/// Of ticked control points. While no height is ticked, they only wait for that, and all count.
std::map<std::string, double> KnownHeights(const Project& project)
{
    std::map<std::string, double> heights;
    const bool allWait = std::ranges::none_of(project.controls, &ControlPoint::FitsHeight);
    for (const ControlPoint& control : project.controls) {
        const bool isTicked = allWait ? control.targetHorizontal : control.targetVertical;
        if (isTicked && control.HasKnownHeight() && HasTargetConversion(project.projection))
            heights[control.id] = control.target[2];
    }
    return heights;
}

/// X and Y, H, latitude and longitude, ellipsoidal height.
std::array<Comparison, 4> CompareWithKnown(const Project& project,
                                           std::span<const CoordinateRow> rows)
{
    std::array<Comparison, 4> all{
        {{" X、Y ", KnownPlaceSigma * ResidualShare(project, CommonPointFitKind::Plane)},
         {"高程 H ", KnownHeightSigma * ResidualShare(project, CommonPointFitKind::Height)},
         {"经纬度", KnownPlaceSigma},
         {"大地高", KnownHeightSigma}}};
    auto& [place, height, position, ellipsoidal] = all;
    const FittedPlaces places = KnownPlaces(project);
    const auto heights = KnownHeights(project);
    const NameIndex controls(project.controls, &ControlPoint::id);
    for (const CoordinateRow& row : rows) {
        if (!row.adjusted)
            continue;
        if (const auto known = places.find(row.name); known != places.end() && row.plane)
            place.Add(row, PlaneDistance(*row.plane, known->second), row.sigmaHorizontal);
        if (const auto known = heights.find(row.name); known != heights.end() && row.targetHeight)
            height.Add(row, *row.targetHeight - known->second, row.sigmaVertical);
        const ControlPoint* control = controls.Find(row.name);
        if (!control || !control->HasKnownPosition() || control->use == ControlPointUse::Excluded)
            continue;
        const Triple known = ToGeodetic(control->coordinate, project.sourceEllipsoid);
        if (row.position && control->horizontal)
            position.Add(row, LevelDistance({(*row.position)[0], (*row.position)[1]}, known),
                         row.sigmaHorizontal);
        if (row.height && control->vertical)
            ellipsoidal.Add(row, *row.height - known[2], row.sigmaVertical);
    }
    return all;
}

/// Before there are parameters, known places lie on another plane, or a free network beside them:
/// then most of them differ.
bool LacksParameters(const Project& project, const Comparison& place)
{
    return !HasFourParameters(project.projection) && 2 * std::ssize(place.misfits) > place.count;
}

std::string DescribeMisfits(const Project& project, std::span<const CoordinateRow> rows)
{
    auto comparisons = CompareWithKnown(project, rows);
    if (LacksParameters(project, comparisons[0]))
        comparisons[0].misfits.clear();
    std::string text;
    for (const Comparison& comparison : comparisons) {
        if (!comparison.misfits.empty())
            text += (text.empty() ? "成果与已知坐标不符：" : "；") +
                    JqShared::ListNames(comparison.misfits, "点") + " 的" + comparison.what +
                    "相差达 " + JqShared::FormatFixedNumber(comparison.largest, 3) + " m";
    }
    if (text.empty())
        return text;
    const bool isLevelFit =
        project.projection.forward.Type == JqDomain::HeightFittingType::Constant;
    const bool hasSlope = isLevelFit && !comparisons[1].misfits.empty() &&
                          FindFittedPlaces(project, CommonPointFitKind::Height).size() >= 3;
    return text + "。请核对这些已知坐标，有误的更正、清空或取消勾选" +
           (hasSlope ? "。高程都无误时，请重新计算并应用参数，包括高程；仍然不符时，在“高程拟合”页"
                       "改选平面"
                     : "");
}

/// What is held shows no misfit; the free network beneath it does.
std::vector<CoordinateRow> ComparableRows(const Project& project, const AdjustmentResult& result)
{
    auto rows = CoordinateRows(project, &result);
    if (!result.freeResult)
        return rows;
    const auto free = CoordinateRows(project, result.freeResult.get());
    for (std::size_t i = 0; i < rows.size(); ++i) { // both list the project's points, by name
        CoordinateRow& row = rows[i];
        if (result.mode == AdjustmentMode::TwoDimensional) {
            row.plane = free[i].plane;
            row.targetHeight = free[i].targetHeight;
        } else {
            row.position = free[i].position;
            row.height = free[i].height;
        }
    }
    return rows;
}

/// X and Y that were held on another plane carry latitudes and longitudes along. A free network of
/// receivers' own positions lies some metres off.
std::string DescribeOtherPlane(const Project& project, std::span<const CoordinateRow> rows)
{
    constexpr double LargestReceiverError = 30; // metres
    const Comparison place = CompareWithKnown(project, rows)[0];
    if (!LacksParameters(project, place) || place.largest < LargestReceiverError)
        return {};
    return "经纬度由 X、Y 按“坐标系统”换算，与观测的位置相差 " +
           JqShared::FormatFixedNumber(place.largest, 0) +
           " m：X、Y 不在本工程的投影面上（投影面高程不同、地方坐标系等）时，经纬度会因此偏差";
}

} // namespace

std::vector<std::string> FindCoordinateWarnings(const Project& project,
                                                std::span<const CoordinateRow> rows)
{
    if (auto outdated = FindOutdatedFit(project); !outdated.empty())
        return {std::move(outdated)}; // which explains the differences
    std::vector<std::string> warnings{DescribeMisfits(project, rows),
                                      FindWeakFit(project, CommonPointFitKind::Plane, rows)};
    std::erase(warnings, "");
    return warnings;
}

std::string FindQuietDoubt(const Project& project, std::span<const CoordinateRow> rows)
{
    const auto [place, height, position, ellipsoidal] = CompareWithKnown(project, rows);
    if (LacksParameters(project, place))
        return "成果的 X、Y 还不在已知点的坐标系里，相差达 " +
               JqShared::FormatFixedNumber(place.largest, 3) +
               " m：请到“坐标系统”的“参数计算”页求出并应用参数，或做二维约束平差";
    if (HasFourParameters(project.projection) && place.count + position.count == 0)
        return "网中没有已知点可以对照，它的位置可能只是接收机的单点定位：用现有的转换参数，X、Y "
               "会带上几米的偏差";
    if (const auto fitted = FindFittedPlaces(project, CommonPointFitKind::Plane);
        fitted.size() == 1)
        return "求转换参数的共同点只剩 " + fitted.begin()->first +
               "，其余的已删除或取消勾选，X、Y 可能因此偏差。请增加已知点，重新计算并应用参数";
    return FindWeakFit(project, CommonPointFitKind::Height, rows);
}

std::vector<CoordinateRow> WithKnownValues(const Project& project, std::vector<CoordinateRow> rows)
{
    const FittedPlaces places = KnownPlaces(project);
    const auto heights = KnownHeights(project);
    for (CoordinateRow& row : rows) {
        const auto place = row.adjusted && row.plane ? places.find(row.name) : places.end();
        if (place != places.end() && PlaneDistance(*row.plane, place->second) <=
                                         LargestDifference(KnownPlaceSigma, row.sigmaHorizontal))
            row.plane = place->second;
        const auto height =
            row.adjusted && row.targetHeight ? heights.find(row.name) : heights.end();
        if (height != heights.end() && std::abs(*row.targetHeight - height->second) <=
                                           LargestDifference(KnownHeightSigma, row.sigmaVertical))
            row.targetHeight = height->second;
    }
    return rows;
}

std::string FindApproximateFit(const Project& project)
{
    std::vector<std::string> names;
    for (const ControlPoint& control : project.controls) {
        if (control.HasKnownPosition())
            return {}; // the network lies there
        if (control.FitsPlane())
            names.push_back(control.id);
    }
    if (names.empty() || !HasFourParameters(project.projection))
        return {};
    return "控制点 " + JqShared::ListNames(names, "点") +
           " 的经纬度取自自由网。整网只有单点定位或概略位置时，它可能偏差几米："
           "这组参数只适合本网和以本网为基站的数据，转换 RTK 等其他来源的数据会带上这个偏差";
}

std::vector<std::string> FindResultWarnings(const Project& project, const AdjustmentResult& result)
{
    const auto rows = ComparableRows(project, result);
    auto warnings = FindCoordinateWarnings(project, rows);
    if (result.mode == AdjustmentMode::TwoDimensional)
        warnings.push_back(DescribeOtherPlane(project, rows));
    if (result.rawQuality)
        warnings.push_back(DescribeAntennaSlips(project, result.rawQuality->checks));
    std::erase(warnings, "");
    return warnings;
}

} // namespace JqAlgorithm::Gnss
