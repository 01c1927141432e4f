#include "gnss/quality/ResultWarnings.h"

#include "Errors.h"
#include "FindRecord.h"
#include "OrderStatistics.h"
#include "coordinates/ControlPointPlane.h"
#include "coordinates/TargetPlaneTransform.h"
#include "gnss/AddedControls.h"
#include "gnss/LocalFrame.h"
#include "gnss/adjustment/PlaneCoordinates.h"
#include "gnss/conversion/CommonPointFit.h"
#include "text/NameList.h"
#include "text/NumberText.h"

#include <cmath>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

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
        const Baseline* line =
            JqShared::FindRecord(input.baselines, &Baseline::id, item.baselineIds.front());
        if (!line)
            continue;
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

struct TargetOffset {
    const ControlPoint* control;
    Triple offset; // north, east, height; 0 for an unknown height
};

/// A free network of approximate positions lies some metres off as a whole, which harms no
/// adjustment on the plane.
void RemoveCommonShift(std::vector<TargetOffset>& offsets)
{
    for (std::size_t axis = 0; axis < 3; ++axis) {
        std::vector<double> values;
        for (const auto& [control, offset] : offsets)
            if (offset[axis] != 0)
                values.push_back(offset[axis]);
        const double shift = MedianOf(std::move(values));
        for (auto& [control, offset] : offsets)
            offset[axis] -= offset[axis] != 0 ? shift : 0;
    }
}

enum class CommonShift { Counts, IsIgnored };

/// `positionOf` returns a control point's geocentric position, or null for one that has none.
std::string DescribeOutdatedFit(const Project& input, bool hasHeights, CommonShift shift,
                                auto positionOf)
{
    constexpr double LargestHonestResidual = 0.05;
    if (!ValidateProjectionSettings(input.projection, true).empty())
        return {};
    // Its residual may be small: the parameters followed the wrong point.
    if (const auto corrected = FindCorrectedCommonPoint(input);
        corrected && corrected->distance > LargestHonestResidual)
        return "求转换参数之后，" + corrected->name + " 的坐标改动了 " +
               JqShared::FormatFixedNumber(corrected->distance, 3) +
               " m。请到“坐标系统”的“参数计算”页重新计算并应用";
    const auto transform = MakeTargetPlaneTransform(input.projection);
    hasHeights &= HasTargetConversion(input.projection);
    std::vector<TargetOffset> offsets;
    for (const ControlPoint& control : input.controls) {
        const Triple* xyz = positionOf(control);
        if (!xyz || !control.hasTarget || !control.targetHorizontal ||
            !control.HasKnownPlace()) // follows the settings
            continue;
        const auto [dx, dy, dH] = ToTriple(transform(ToPoint(*xyz))) - control.target;
        offsets.push_back({&control, {dx, dy, hasHeights && control.hasTargetHeight ? dH : 0}});
    }
    if (shift == CommonShift::IsIgnored)
        RemoveCommonShift(offsets);
    const auto unchanged = UnchangedCommonPoints(input); // another fit would leave the same
    const ControlPoint* worst = nullptr;
    double largest = LargestHonestResidual;
    for (const auto& [control, offset] : offsets) {
        if (const double residual = std::hypot(offset[0], offset[1], offset[2]);
            residual > largest && !unchanged.contains(control->id)) {
            largest = residual;
            worst = control;
        }
    }
    if (!worst)
        return {};
    return "按坐标系统里的转换参数，" + worst->id + " 与它的目标坐标相差 " +
           JqShared::FormatFixedNumber(largest, 3) +
           " m。求参数之后改过控制点时，请到“坐标系统”的“参数计算”页重新计算并应用";
}

const Triple* OwnPosition(const ControlPoint& control)
{
    return control.hasGeodeticInput && control.horizontal ? &control.coordinate : nullptr;
}

auto BestPositions(const Project& input)
{
    return [stray = FindStrayPositions(input)](const ControlPoint& control) {
        return stray.contains(control.id) ? nullptr : OwnPosition(control);
    };
}

/// Another height moves all coordinates alike, as a site's own northings may, but stretches the
/// lines between them too.
std::string DescribeOtherPlane(const Project& input, const AdjustmentResult& result)
{
    constexpr double HonestError = 0.05, HonestHeight = 60; // metres
    const auto& settings = input.projection;
    if (result.mode == AdjustmentMode::Free || HasFourParameters(settings) ||
        !ValidateProjectionSettings(settings, true).empty())
        return {};
    const auto transform = MakeTargetPlaneTransform(settings);
    const auto positionOf = BestPositions(input);
    std::vector<JqDomain::T47ControlPoint> known;
    Triple firstTarget{}, firstOnPlane{};
    double length = 0, stretch = 0; // of the longest line from the first point
    for (const ControlPoint& control : input.controls) {
        if (!control.FitsPlane() || !positionOf(control) ||
            !JqShared::FindRecord(result.points, &AdjustedPoint::name, control.id))
            continue;
        const auto& target = control.target;
        const Triple onPlane = ToTriple(transform(ToPoint(control.coordinate)));
        if (known.empty()) {
            firstTarget = target;
            firstOnPlane = onPlane;
        }
        const auto& [latitude, longitude, height] = control.geodeticInput;
        known.push_back(
            {.B = latitude, .L = longitude, .H = height, .x = target[0], .y = target[1]});
        const auto lengthOf = [](const Triple& line) { return std::hypot(line[0], line[1]); };
        if (const double line = lengthOf(onPlane - firstOnPlane); line > length) {
            length = line;
            stretch = lengthOf(target - firstTarget) - line;
        }
    }
    const auto height = HeightOfTargetPlane(JqShared::FormatFullNumber(settings.centralMeridian),
                                            JqDomain::CoordinateKind::Geodetic, known);
    if (!height || std::abs(stretch) < HonestError)
        return {};
    const double difference = *height - settings.projectionHeight;
    const double expected = difference / settings.ellipsoid.semiMajorAxis * length;
    if (std::abs(difference) < HonestHeight || std::abs(stretch / expected - 1) > 0.5)
        return {};
    return "控制点的目标坐标约在投影面高程 " + JqShared::FormatFixedNumber(*height, 0) +
           " m 的平面上，“坐标系统”的“投影”页设置的是 " +
           JqShared::FormatFixedNumber(settings.projectionHeight, 0) + " m，成果的" +
           (result.mode == AdjustmentMode::TwoDimensional ? "经纬度" : "平面坐标") +
           "会因此偏差。请核对投影面高程，再重新平差";
}

std::string DescribeOutdatedFit(const Project& input, const AdjustmentResult& result)
{
    if (result.mode == AdjustmentMode::Free || !result.positioned ||
        !HasFourParameters(input.projection))
        return {};
    const auto pointOf = [&](const ControlPoint& control) {
        return JqShared::FindRecord(result.points, &AdjustedPoint::name, control.id);
    };
    if (result.mode == AdjustmentMode::TwoDimensional) // its positions come from the parameters
        return DescribeOutdatedFit(input, true, CommonShift::IsIgnored,
                                   [&, best = BestPositions(input)](const ControlPoint& control) {
                                       return pointOf(control) ? best(control) : nullptr;
                                   });
    return DescribeOutdatedFit(input, HasUsableHeights(result), CommonShift::Counts,
                               [&](const ControlPoint& control) {
                                   const auto* point = pointOf(control);
                                   return point ? &point->xyz : nullptr;
                               });
}

} // namespace

std::string FindOutdatedFit(const Project& input)
{
    if (!HasFourParameters(input.projection))
        return {};
    return DescribeOutdatedFit(input, true, CommonShift::Counts, BestPositions(input));
}

std::string FindApproximateFit(const NetworkInput& input)
{
    if (!HasFourParameters(input.projection))
        return {};
    std::vector<std::string> names;
    for (const ControlPoint& control : input.controls) {
        if (control.FitsPlane() && HasFreePosition(control))
            names.push_back(control.id);
    }
    if (names.empty())
        return {};
    return "控制点 " + JqShared::ListNames(names, "点") +
           " 的经纬度取自自由网。整网只有单点定位或概略位置时，它可能偏差几米："
           "这组参数只适合本网和以本网为基站的数据，转换 RTK 等其他来源的数据会带上这个偏差";
}

std::string FindApproximatePositions(const NetworkInput& input)
{
    if (input.controls.empty() || !std::ranges::all_of(input.controls, HasFreePosition))
        return {};
    return "控制点的经纬度都取自自由网。整网只有单点定位或概略位置时，"
           "纬度、经度和大地高可能偏差几米，X、Y、H 不受影响";
}

std::string FindMovedPositions(const Project& input, const AdjustmentResult& result)
{
    constexpr double LargestReceiverError = 30; // metres
    if (result.mode != AdjustmentMode::TwoDimensional || !result.positioned)
        return {};
    const auto transform = MakeTargetPlaneTransform(result.coordinateSystem);
    const auto positionOf = BestPositions(input);
    std::optional<double> least;
    for (const ControlPoint& control : input.controls) {
        if (!control.FitsPlane() || !positionOf(control) ||
            !JqShared::FindRecord(result.points, &AdjustedPoint::name, control.id))
            continue;
        const auto [dx, dy, dH] = ToTriple(transform(ToPoint(control.coordinate))) - control.target;
        least = std::min(least.value_or(INFINITY), std::hypot(dx, dy));
    }
    if (!(least > LargestReceiverError))
        return {};
    return "经纬度由 X、Y 按“坐标系统”换算，与控制点原有的经纬度相差 " +
           JqShared::FormatFixedNumber(*least, 0) +
           " m：X、Y 在别的平面上（投影面高程不同、当地坐标系等）时，经纬度会因此偏差";
}

std::vector<std::string> FindResultWarnings(const Project& input, const AdjustmentResult& result)
{
    std::vector<std::string> warnings;
    if (result.rawQuality)
        warnings.push_back(DescribeAntennaSlips(input, result.rawQuality->checks));
    warnings.push_back(DescribeOutdatedFit(input, result));
    // Points too far from the meridian for the projection tell nothing.
    (void)JqShared::Attempt(nullptr,
                            [&] { warnings.push_back(DescribeOtherPlane(input, result)); });
    std::erase(warnings, "");
    return warnings;
}

} // namespace JqAlgorithm::Gnss
