#include "levelling/TriangleHeightAlgorithm.h"

#include "Errors.h"
#include "levelling/CalculationData.h"
#include "levelling/HvsText.h"
#include "levelling/SegmentCalculation.h"
#include "levelling/SightReduction.h"
#include "levelling/StationBookReduction.h"
#include "text/TextColumns.h"

#include <algorithm>
#include <cmath>

namespace JqAlgorithm {

using namespace JqDomain;
using JqShared::Failed;

namespace {

/// Tables of other numbers, such as a road's, pass for shots. They name no station, though, and the
/// faces of their targets don't add up to 360°.
bool IsOtherTable(std::span<const TriangleHeightObservation> observations,
                  std::span<const StationBookRow> rows)
{
    const auto addUp = [](const TwoRoundTargetReduction& target) {
        constexpr double LimitSeconds = 3600;
        return std::abs(target.meanTwoI) < LimitSeconds;
    };
    const auto isSetUp = [&](const StationBookRow& row) {
        return addUp(row.back) || (row.hasFore && addUp(row.fore)); // one may be a gross error
    };
    return std::ranges::none_of(observations, &TriangleHeightObservation::isStation) &&
           2 * std::ranges::count_if(rows, isSetUp) < std::ssize(rows);
}

} // namespace

TriangleHeightSingleResult
TriangleHeightAlgorithm::ComputeSingle(const TriangleHeightSingleRequest& request)
{
    if (request.slopeDistance <= 0)
        return Failed<TriangleHeightSingleResult>("斜距必须大于零");
    const auto [distance, height] =
        ComputeTriangleHeight(request.zenithAngle, request.slopeDistance, request.correction);
    return {.success = true,
            .horizontalDistance = distance,
            .heightDifference = height + request.instrumentHeight - request.targetHeight,
            .message = "三角高程单点计算完成"};
}

CalculationDataResult
TriangleHeightAlgorithm::BuildCalculationData(std::string_view hvsText,
                                              const TriangleHeightFileRequest& request)
{
    if (JqShared::Trimmed(hvsText).empty())
        return Failed<CalculationDataResult>("HVS 文件内容为空");
    std::vector<std::string> warnings;
    const auto observations = ParseHvsText(hvsText, warnings);
    if (observations.empty())
        return Failed<CalculationDataResult>("HVS 文件中没有可用观测记录");
    if (!request.singleFace && request.roundsPerGroup < 1)
        return Failed<CalculationDataResult>("每组测回数必须大于零");
    return ChainTargets(observations, request, std::move(warnings));
}

SegmentCalculationResult
TriangleHeightAlgorithm::CalculateTriangleHeights(std::string_view dataText,
                                                  const TriangleHeightFileRequest& request)
{
    if (JqShared::Trimmed(dataText).empty())
        return Failed<SegmentCalculationResult>("HHH 文件内容为空");
    auto result = CalculateSegments(dataText, request.correction);
    result.detailPath = request.firstOutputPath;
    result.summaryPath = request.secondOutputPath;
    return result;
}

std::vector<StationBookRow>
TriangleHeightAlgorithm::ReduceBookStations(std::span<const TriangleHeightObservation> observations,
                                            const TriangleHeightCorrection& correction,
                                            std::vector<std::string>& logLines)
{
    const std::vector<StationShots> stations = SplitAtStations(observations);
    std::vector<StationBookRow> rows;
    for (std::size_t i = 0; i < stations.size(); ++i) {
        const std::string nextBackPoint =
            i + 1 < stations.size() ? stations[i + 1].record->stationTargetName : std::string();
        std::ranges::move(ReduceStation(stations[i], nextBackPoint, correction, logLines),
                          std::back_inserter(rows));
    }
    if (IsOtherTable(observations, rows)) {
        logLines = {"文件没有测站行，盘左、盘右天顶距之和也不是 360°，请核对所选文件"};
        return {};
    }
    return rows;
}

} // namespace JqAlgorithm
