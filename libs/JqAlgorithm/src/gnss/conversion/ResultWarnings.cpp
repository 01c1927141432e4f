#include "gnss/conversion/ResultWarnings.h"

#include "gnss/conversion/CommonPointFit.h"
#include "gnss/conversion/KnownComparison.h"
#include "gnss/conversion/ParameterConversion.h"
#include "gnss/conversion/PointNames.h"
#include "gnss/conversion/ReceiverHeights.h"
#include "gnss/quality/CoordinateListings.h"
#include "gnss/quality/ObservationDoubt.h"
#include "text/NameList.h"
#include "text/NumberText.h"

#include <algorithm>
#include <set>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

std::string DescribeMisfits(const Project& project, std::span<const KnownComparison> comparisons)
{
    const KnownComparison& height = comparisons[1];
    std::string text;
    std::set<std::string> names;
    bool isTicked =
        height.suspects.empty() || std::ranges::any_of(project.controls, &ControlPoint::FitsHeight);
    bool mayBeParameters = false;
    for (const KnownComparison& known : comparisons) {
        if (known.suspects.empty())
            continue;
        text += (text.empty() ? "已知坐标与观测不符：" : "；") +
                JqShared::ListNames(known.suspects, "点") + " 的" + known.what + "相差达 " +
                JqShared::FormatFixedNumber(known.largest, 3) + " m";
        names.insert(known.suspects.begin(), known.suspects.end());
        mayBeParameters |= known.mayBeParameters;
        isTicked &= std::ranges::none_of(known.values, [&known](const KnownValue& value) {
            return !value.isTicked && std::ranges::count(known.suspects, value.row->name);
        });
    }
    if (text.empty())
        return text;
    return text + "。请核对这些点的点名、天线高和已知坐标（X 向北）；已知坐标有误时更正" +
           (isTicked ? "、清空或取消勾选" : "或清空") +
           (names.size() > 1
                ? "。一点有误，别的点也会跟着不符：请按原始资料找出它，不要只凭差值取舍"
                : "") +
           (mayBeParameters ? "。都无误时，请核对坐标系统的转换参数" : "") +
           (HasLevelHeights(project) && !height.suspects.empty() && height.values.size() > 2
                ? "。高程都无误时，请重新计算并应用参数，包括高程；仍然不符时，在“高程拟合”页改选平面"
                : "");
}

/// X and Y that were held on another plane carry latitudes and longitudes along. A free network of
/// receivers' own positions lies some metres off.
std::string DescribeOtherPlane(const KnownComparison& place, const KnownComparison& position)
{
    const double noise = position.values.empty() ? LargestReceiverError : 0;
    if (place.away <= noise)
        return {};
    return "经纬度由 X、Y 按“坐标系统”换算，与观测的位置相差 " +
           JqShared::FormatFixedNumber(place.away, 1) +
           " m：X、Y 不在本工程的投影面上（投影面高程不同、地方坐标系等）时，经纬度会因此偏差";
}

/// Heights that a constant converts, beside those that a plane through the known ones gives.
std::string DescribeSlope(Project project, const AdjustmentResult& free,
                          std::span<const CoordinateRow> level)
{
    project.projection.forward.Type = JqDomain::HeightFittingType::Plane;
    if (std::ranges::none_of(project.controls, &ControlPoint::FitsHeight))
        for (ControlPoint& control : project.controls)
            control.targetVertical = TakesPart(control); // known heights that wait to be ticked
    const auto fit = CheckControlPointsBeforeAdjustment(project, {}, {}, &free);
    project.projection = fit.settings;
    project.commonPointFit = fit.settings.forward;
    project.coordinateParameterRows = CommonPointsFromControlPoints(project).rows;
    const auto sloping = CoordinateRows(project, &free);
    double off = 0;
    for (std::size_t i = 0; i < level.size(); ++i)
        if (level[i].targetHeight && sloping[i].targetHeight)
            off = std::max(off, std::abs(*level[i].targetHeight - *sloping[i].targetHeight));
    const double noise = FindFitReach(project, CommonPointFitKind::Height, sloping).error;
    if (!fit.heightFitted || off <= std::max(3 * KnownSigma, noise))
        return {};
    return "按已知高程，高程异常有倾斜，其他点的高程可能差 " + JqShared::FormatFixedNumber(off, 2) +
           " m。请核对已知高程；都无误时，在“坐标系统”的“高程拟合”页改选平面，计算并应用参数，包括高程";
}

/// How far the result as a whole lies from what is known, or that nothing tells.
std::string DescribeOffset(const Project& project, const AdjustmentResult& result,
                           const KnownComparisons& free)
{
    if (!result.valid && std::ranges::any_of(project.controls, &ControlPoint::HasKnownPosition))
        return {}; // trajectories lead from there
    const auto rows = CoordinateRows(project, &result);
    const auto [place, ownHeight, position, ellipsoidal] =
        result.freeResult ? CompareWithKnown(project, rows) : free;
    // Without heights of its own, it is delivered with those of a spatial one.
    const KnownComparison& height = ownHeight.values.empty() ? free[1] : ownHeight;
    const bool hasFour = HasFourParameters(project.projection);
    if (!hasFour && place.away > 0)
        return "成果的 X、Y 还不在已知点的坐标系里，相差达 " +
               JqShared::FormatFixedNumber(place.away, 3) +
               " m：请到“坐标系统”的“参数计算”页求出并应用参数，或做二维约束平差";
    std::string text;
    for (const KnownComparison* known : {&place, &height}) {
        if (known->away > 0)
            text += (text.empty() ? "成果" : "，") + std::string("与已知的") + known->what +
                    "相差达 " + JqShared::FormatFixedNumber(known->away, 3) + " m";
    }
    if (!text.empty())
        return text +
               "：转换参数不是由本网求得的。已知坐标无误时，请勾选已知的 X、Y 和高程，做二维约束平差";
    const bool isAnyPlace = hasFour && place.values.empty() && position.values.empty();
    const bool isAnyHeight =
        HasTargetConversion(project.projection) && height.values.empty() && free[3].values.empty();
    if (!isAnyPlace && !isAnyHeight)
        return {};
    return std::string(isAnyPlace ? "网中没有已知点可以对照，它的位置"
                                  : "网中没有已知高程可以对照，它的高度") +
           "可能只是接收机的单点定位：用现有的转换参数，" +
           (!isAnyPlace   ? "高程 H"
            : isAnyHeight ? "X、Y、H"
                          : "X、Y") +
           " 会带上几米的偏差";
}

/// How large an error in the known values would stay unseen.
std::vector<std::string> DescribeChecks(const Project& project, const KnownComparisons& comparisons)
{
    std::vector<std::string> sentences;
    for (const KnownComparison& known : std::span(comparisons).first(2)) {
        std::vector<std::string> unchecked;
        double unseen = 0;
        for (const KnownValue& value : known.values) {
            if (std::isinf(value.limit))
                unchecked.push_back(value.row->name);
            else
                unseen = std::max(unseen, value.limit / value.hold.Redundancy());
        }
        const std::string what = std::string("已知") + known.what;
        if (!unchecked.empty())
            sentences.push_back(JqShared::ListNames(unchecked, "点") + " 的" + what +
                                "恰好够用，输错了也看不出来；再加一个已知点才能检核");
        if (unseen > 0)
            sentences.push_back((unchecked.empty() ? "" : "其余") + what + "输错不到 " +
                                JqShared::FormatFixedNumber(unseen, 2) + " m 时可能看不出来");
    }
    if (HasLevelHeights(project))
        sentences.push_back("高程换算只用固定差，不含高程异常的倾斜：在丘陵地区每公里可能差 8 cm，"
                            "约束高程时基线也会因此超限");
    return sentences;
}

} // namespace

std::vector<std::string> KnownDoubts::Statements() const
{
    std::vector<std::string> statements{offset, reach};
    statements.insert(statements.end(), checks.begin(), checks.end());
    std::erase(statements, "");
    return statements;
}

KnownDoubts FindKnownDoubts(const Project& project, const AdjustmentResult& result)
{
    if (auto outdated = FindOutdatedFit(project); !outdated.empty())
        return {.warnings = {std::move(outdated)}}; // which explains the differences
    // In a constrained network, what is held shows no misfit.
    const AdjustmentResult& free = result.freeResult ? *result.freeResult : result;
    const auto rows = CoordinateRows(project, &free);
    const KnownComparisons comparisons = CompareWithKnown(project, rows);
    const auto& [place, height, position, ellipsoidal] = comparisons;
    const FitReach plane = FindFitReach(project, CommonPointFitKind::Plane, rows),
                   heights = FindFitReach(project, CommonPointFitKind::Height, rows);
    KnownDoubts doubts{.warnings = {DescribeMisfits(project, comparisons),
                                    FindMisnamedControls(project, rows),
                                    FindMarksOfTwoNames(project, rows),
                                    FindHeightsAboveSea(project, rows), plane.Doubt()},
                       .offset = DescribeOffset(project, result, comparisons),
                       .reach = heights.Doubt(),
                       .checks = DescribeChecks(project, comparisons)};
    if (result.mode == AdjustmentMode::TwoDimensional)
        doubts.warnings.push_back(DescribeOtherPlane(place, position));
    doubts.checks.insert(doubts.checks.end(), {plane.Note(), heights.Note()});
    if (HasLevelHeights(project) && height.suspects.empty() && doubts.offset.empty())
        doubts.warnings.push_back(DescribeSlope(
            project, free, result.heightConstrained ? CoordinateRows(project, &result) : rows));
    std::erase(doubts.warnings, "");
    return doubts;
}

KnownDoubts FindResultDoubts(const Project& project, const AdjustmentResult& result)
{
    KnownDoubts doubts = FindKnownDoubts(project, result);
    if (result.rawQuality)
        doubts.warnings.insert(doubts.warnings.begin(),
                               FindObservationDoubt(result.rawQuality->checks));
    std::erase(doubts.warnings, "");
    return doubts;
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

} // namespace JqAlgorithm::Gnss
