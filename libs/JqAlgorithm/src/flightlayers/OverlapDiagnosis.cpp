#include "flightlayers/OverlapDiagnosis.h"

#include "OrderStatistics.h"
#include "flightlayers/StripRigidNetwork.h"

#include <map>

namespace JqAlgorithm {
namespace {

using namespace JqDomain;

FlightLayerOverlapPair ComputePairStatistics(const std::vector<PlaneComparison>& cells,
                                             double gridSize)
{
    FlightLayerOverlapPair pair{.firstStrip = cells.front().first.stripIndex,
                                .secondStrip = cells.front().secondStrip,
                                .candidateCells = cells.size()};
    std::vector<double> distances, outliers, roughness, angles;
    auto extent = PointCloudBounds::Empty();
    for (const PlaneComparison& cell : cells) {
        const double west = cell.first.cellX * gridSize, south = cell.first.cellY * gridSize;
        extent.Include({west, west + gridSize, south, south + gridSize});
        pair.samplePoints += cell.samplePoints;
        pair.fitFailed += cell.verdict == PlaneComparison::FitFailed;
        pair.normalInconsistent += cell.verdict == PlaneComparison::NormalInconsistent;
        if (cell.verdict == PlaneComparison::DistanceOutlier)
            outliers.push_back(cell.distance);
        if (cell.verdict == PlaneComparison::Accepted) {
            distances.push_back(cell.distance);
            roughness.push_back(cell.roughness);
            angles.push_back(cell.normalAngle);
        }
    }
    pair.extent = extent.Range();
    pair.distanceOutliers = outliers.size();
    pair.reliablePlanes = distances.size();
    pair.rejectedCells = pair.candidateCells - pair.reliablePlanes;
    pair.reliable = !distances.empty();
    pair.medianNormalDifference = MedianOf(distances);
    pair.jumps = outliers.size() >= 10 && 5 * outliers.size() >= distances.size() &&
                 LieOnOneSideOf(pair.medianNormalDifference, outliers);
    pair.mad = MedianOf(DistancesFrom(pair.medianNormalDifference, distances));
    pair.rmse = RootMeanSquare(distances);
    if (auto sizes = DistancesFrom(0, distances); pair.reliable)
        pair.p95NormalDifference = NthSmallest(sizes, (95 * sizes.size() - 1) / 100);
    pair.roughness = MedianOf(roughness);
    pair.medianNormalAngle = MedianOf(angles);
    return pair;
}

/// How far a strip lies above the middle between itself and one partner.
struct HalfDistance {
    StripCell cell;
    int partner = 0;
    double value = 0;
};

std::vector<HalfDistance> HalfDistancesByCell(const std::vector<PlaneComparison>& comparisons)
{
    std::vector<HalfDistance> halves;
    for (const PlaneComparison& both : comparisons) {
        if (both.verdict == PlaneComparison::Accepted) {
            halves.push_back({both.first, both.secondStrip, both.heightDifference / 2});
            halves.push_back({{both.first.cellX, both.first.cellY, both.secondStrip},
                              both.first.stripIndex,
                              -both.heightDifference / 2});
        }
    }
    std::ranges::sort(halves, {}, &HalfDistance::cell);
    return halves;
}

} // namespace

std::vector<FlightLayerOverlapPair>
BuildOverlapStatistics(const std::vector<PlaneComparison>& comparisons, double gridSize)
{
    std::map<std::pair<int, int>, std::vector<PlaneComparison>> byStrips;
    for (const PlaneComparison& cell : comparisons)
        byStrips[{cell.first.stripIndex, cell.secondStrip}].push_back(cell);
    std::vector<FlightLayerOverlapPair> pairs;
    for (const auto& [strips, cells] : byStrips)
        pairs.push_back(ComputePairStatistics(cells, gridSize));
    return pairs;
}

FlightLayerDiagnosisSummary SummarizeOverlapPairs(const std::vector<FlightLayerOverlapPair>& pairs)
{
    FlightLayerDiagnosisSummary summary;
    double weightedSum = 0, planes = 0;
    for (const FlightLayerOverlapPair& pair : pairs) {
        if (pair.reliablePlanes < 5)
            continue;
        const double offset = std::abs(pair.medianNormalDifference);
        ++summary.usablePairs;
        summary.stableOffsetPairs += offset >= 0.03 && pair.mad <= std::max(0.75 * offset, 0.03);
        summary.medianAtLeast10cmPairs += offset >= 0.10;
        summary.p95Over30cmPairs += pair.p95NormalDifference > 0.30;
        summary.roughnessOver10cmPairs += pair.roughness > 0.10;
        weightedSum += pair.reliablePlanes * pair.medianNormalDifference;
        planes += pair.reliablePlanes;
    }
    summary.noReliablePlanePairs = pairs.size() - summary.usablePairs;
    if (summary.usablePairs > 0) {
        summary.weightedMedianNormalDifference = weightedSum / planes;
        summary.layeringFlagged =
            5 * std::max(summary.medianAtLeast10cmPairs, summary.p95Over30cmPairs) >=
            summary.usablePairs;
    }
    return summary;
}

std::string BuildConclusionText(const FlightLayerDiagnosisSummary& diagnosis)
{
    using std::to_string;
    const std::string ofUsable = '/' + to_string(diagnosis.usablePairs),
                      stable = to_string(diagnosis.stableOffsetPairs);
    if (diagnosis.usablePairs == 0)
        return "没有形成可用的跨航带稳定局部平面对应，无法判断设备系统误差；单格高差不作为分层证据。";
    if (IsLayeringSignificant(diagnosis))
        return "存在稳定设备系统误差证据：" + stable + ofUsable +
               " 个有效重叠对达到稳定偏差条件。当前结果不能单独确定安装角、杆臂或时间延迟，仍需结合扫描角、往返航向和控制数据验证。";
    if (diagnosis.layeringFlagged)
        return "可靠局部平面对应中检测到明显法向残差，但未形成稳定设备系统误差模式：" +
               to_string(diagnosis.medianAtLeast10cmPairs) + ofUsable +
               " 个可靠航带对中位法向差不少于 0.10 米，" + to_string(diagnosis.p95Over30cmPairs) +
               " 个 P95 法向差超过 0.30 米；仅 " + stable + " 个达到稳定偏差条件。" +
               to_string(diagnosis.noReliablePlanePairs) +
               " 个航带对没有足够可靠的共同局部平面，不以单格 Z 差替代分层结论。";
    return "当前重叠残差未形成足够稳定的一致模式：" + stable + ofUsable +
           " 个有效重叠对达到稳定偏差条件，暂不能归因为设备系统误差；应继续检查 RTK、IMU、时间同步、植被穿透和真实地物变化。";
}

void AttachPreviewResiduals(std::vector<FlightLayerPreviewPoint>& points,
                            const std::vector<PlaneComparison>& comparisons,
                            const FlightLayerRigidNetwork& network, double gridSize)
{
    const auto halves = HalfDistancesByCell(comparisons);
    for (FlightLayerPreviewPoint& point : points) {
        const StripCell cell = StripCell::At(point.x, point.y, point.stripIndex, gridSize);
        const auto atCentre = [&](int strip) {
            const auto [x, y] = cell.Centre(gridSize);
            return StripCorrectionForPoint(network, strip, x, y).value_or(0);
        };
        std::vector<double> before, after;
        for (const HalfDistance& half :
             std::ranges::equal_range(halves, cell, {}, &HalfDistance::cell)) {
            before.push_back(half.value);
            after.push_back(half.value + (atCentre(point.stripIndex) - atCentre(half.partner)) / 2);
        }
        point.hasResidual = !before.empty();
        point.corrected = point.hasResidual && network.accepted;
        point.residual = MedianOf(before);
        point.correctedResidual = point.corrected ? MedianOf(after) : 0;
        point.correction =
            StripCorrectionForPoint(network, point.stripIndex, point.x, point.y).value_or(0);
    }
}

} // namespace JqAlgorithm
