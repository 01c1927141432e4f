#include "levelling/CalculationData.h"

#include "levelling/SightReduction.h"
#include "text/AngleText.h"
#include "text/NumberText.h"

#include <cmath>
#include <optional>

namespace JqAlgorithm {
namespace {

using namespace JqDomain;
using namespace JqShared;

constexpr double IndexErrorLimitSeconds = 9;
constexpr double FaceSlopeLimit = 0.01;
constexpr double RoundingNoise = 1e-9; // 100.01 - 100 is a little more than 0.01

enum HandbookCell {
    StationCell,
    InstrumentHeightCell,
    PointCell,
    TargetHeightCell,
    RoundCell,
    ZenithLeftCell,
    ZenithRightCell,
    TwoICell,
    ZenithCell,
    SlopeLeftCell,
    SlopeRightCell,
    DistanceCell,
    HeightDifferenceCell,
};

class Mean {
public:
    void Add(double value)
    {
        m_sum += value;
        ++m_count;
    }
    bool IsEmpty() const { return m_count == 0; }
    double Value() const { return m_sum / m_count; }

private:
    double m_sum = 0;
    int m_count = 0;
};

/// A face-left shot and, if there is one, the face-right shot after it.
struct Round {
    Shots shots;
    double zenithDegrees = 0;
    double twoISeconds = 0; // 360° - left - right: the table's sign, opposite to the book's
    Mean slope;

    bool IsPaired() const { return shots.size() == 2; }
};

Round ReduceRound(Shots shots)
{
    Round round{shots, PackedDmsToDegrees(shots[0].zenithAngle)};
    if (round.IsPaired()) {
        const FacePair pair = CombineFaces(shots[0].zenithAngle, shots[1].zenithAngle);
        round.zenithDegrees = pair.zenithDegrees;
        round.twoISeconds = -pair.twoISeconds;
    }
    for (const auto& shot : shots)
        if (shot.HasDistance())
            round.slope.Add(shot.slopeDistance);
    return round;
}

void CheckRound(const Round& round, std::vector<std::string>& warnings)
{
    if (!round.IsPaired())
        return;
    const auto &left = round.shots[0], &right = round.shots[1];
    const double indexError = round.twoISeconds / 2;
    if (std::abs(indexError) > IndexErrorLimitSeconds)
        warnings.push_back("点 " + left.pointName + " 的 i 角指标差 " +
                           FormatFixedNumber(indexError, 1) + " 秒大于限差 9 秒");
    const double difference = left.slopeDistance - right.slopeDistance;
    if (left.HasDistance() && right.HasDistance() &&
        std::abs(difference) > FaceSlopeLimit + RoundingNoise)
        warnings.push_back("点 " + left.pointName + " 的对向斜距差 " +
                           FormatFixedNumber(difference, 3) + " 米大于限差 0.01 米");
}

HandbookRow NewRow(const StationShots& station, const TriangleHeightObservation& shot)
{
    HandbookRow row;
    row[StationCell] = station.Name();
    if (station.record)
        row[InstrumentHeightCell] = FormatFixedNumber(station.record->instrumentHeight, 3);
    row[PointCell] = shot.pointName;
    row[TargetHeightCell] = FormatFixedNumber(shot.targetHeight, 3);
    return row;
}

HandbookRow RoundRow(const StationShots& station, const Round& round, std::size_t number)
{
    const auto slopeText = [](const TriangleHeightObservation& shot) {
        return shot.HasDistance() ? FormatFixedNumber(shot.slopeDistance, 3) : std::string();
    };
    HandbookRow row = NewRow(station, round.shots[0]);
    row[RoundCell] = std::to_string(number);
    row[ZenithLeftCell] = FormatFixedNumber(round.shots[0].zenithAngle, 4);
    row[ZenithCell] = FormatFixedNumber(DegreesToPackedDms(round.zenithDegrees, 0), 4);
    row[SlopeLeftCell] = slopeText(round.shots[0]);
    if (round.IsPaired()) {
        row[ZenithRightCell] = FormatFixedNumber(round.shots[1].zenithAngle, 4);
        row[TwoICell] = FormatFixedNumber(round.twoISeconds, 1);
        row[SlopeRightCell] = slopeText(round.shots[1]);
    }
    return row;
}

/// Rounds the angle and not its digits, so that 59.7″ carries into the minute.
std::string PackedText(double packed, int secondDecimals)
{
    return FormatFixedNumber(DegreesToPackedDms(PackedDmsToDegrees(packed), secondDecimals),
                             4 + secondDecimals);
}

HandbookRow TargetRow(const StationShots& station, Shots group, const HvsTargetReduction& target)
{
    HandbookRow row = NewRow(station, group.front());
    row[ZenithCell] = PackedText(target.meanZenith, 0);
    row[SlopeLeftCell] = FormatFixedNumber(target.meanSlope, 3);
    row[DistanceCell] = FormatFixedNumber(target.horizontalDistance, 3);
    row[HeightDifferenceCell] = FormatFixedNumber(target.heightDifference, 3);
    return row;
}

/// Adds the target's rows and warnings to `result`. Nothing when no shot has a distance.
std::optional<HvsTargetReduction> ReduceHvsTarget(const StationShots& station, Shots group,
                                                  const TriangleHeightCorrection& correction,
                                                  CalculationDataResult& result)
{
    Mean zenith, slope;
    for (std::size_t first = 0; first < group.size(); first += 2) {
        const Round round = ReduceRound(group.subspan(first, first + 1 < group.size() ? 2 : 1));
        CheckRound(round, result.warnings);
        result.rows.push_back(RoundRow(station, round, first / 2 + 1));
        zenith.Add(round.zenithDegrees);
        if (!round.slope.IsEmpty())
            slope.Add(round.slope.Value());
    }
    const auto& shot = group.front();
    if (slope.IsEmpty()) {
        result.warnings.push_back("点 " + shot.pointName + " 没有斜距观测，无法计算高差");
        return std::nullopt;
    }
    const double meanZenith = DegreesToPackedDms(zenith.Value());
    const auto [distance, height] = ComputeTriangleHeight(meanZenith, slope.Value(), correction);
    const HvsTargetReduction target{.pointName = shot.pointName,
                                    .code = shot.code,
                                    .meanZenith = meanZenith,
                                    .meanSlope = slope.Value(),
                                    .targetHeight = shot.targetHeight,
                                    .horizontalDistance = distance,
                                    .heightDifference = height - shot.targetHeight};
    result.rows.push_back(TargetRow(station, group, target));
    return target;
}

/// Within a segment only the code counts, since turning points are often named anew for each shot.
Shots FirstTarget(Shots shots, std::size_t limit)
{
    const auto& first = shots.front();
    const auto belongs = [&](const TriangleHeightObservation& shot) {
        return shot.code == first.code &&
               (first.code.starts_with(SegmentCodePrefix) || shot.pointName == first.pointName);
    };
    std::size_t count = 1;
    while (count < std::min(limit, shots.size()) && belongs(shots[count]))
        ++count;
    return shots.first(count);
}

/// The targets of the segment that is being observed.
class Chain {
public:
    void Add(const TriangleHeightObservation& shot, const std::optional<HvsTargetReduction>& target,
             CalculationDataResult& result)
    {
        if (shot.code == SegmentStartCode) {
            *this = {};
            m_start = &shot;
        }
        if (!m_start)
            return result.warnings.push_back("检测到孤立的 108 观测组，已忽略");
        m_hasGap |= !target;
        if (target) {
            m_lines += target->pointName + ',' + PackedText(target->meanZenith, 1) + ',' +
                       FormatFixedNumber(target->meanSlope, 3) + ',' +
                       FormatFixedNumber(target->targetHeight, 3) + '\n';
            ++m_sights;
        }
        if (shot.code == SegmentEndCode) {
            Write(shot, result);
            *this = {};
        }
    }

private:
    void Write(const TriangleHeightObservation& end, CalculationDataResult& result) const
    {
        if (m_hasGap || m_sights % 2 != 0)
            return result.warnings.push_back("测段 " + m_start->pointName + " 至 " + end.pointName +
                                             " 的前后视不成对，已忽略");
        result.dataText += "HH," + m_start->pointName + ',' +
                           FormatFixedNumber(m_start->targetHeight, 3) + ',' + end.pointName + ',' +
                           FormatFixedNumber(end.targetHeight, 3) + ',' +
                           std::to_string(m_sights / 2) + '\n' + m_lines;
        ++result.groups;
    }

    const TriangleHeightObservation* m_start = nullptr;
    std::string m_lines;
    int m_sights = 0;
    bool m_hasGap = false;
};

} // namespace

CalculationDataResult ChainTargets(Shots observations, const TriangleHeightFileRequest& request,
                                   std::vector<std::string> warnings)
{
    const std::size_t groupSize = request.singleFace ? 1 : 2 * std::size_t(request.roundsPerGroup);
    CalculationDataResult result{.warnings = std::move(warnings)};
    Chain chain;
    for (const StationShots& station : SplitAtStations(observations)) {
        for (Shots rest = station.shots; !rest.empty();) {
            const Shots group = FirstTarget(rest, groupSize);
            rest = rest.subspan(group.size());
            const auto target = ReduceHvsTarget(station, group, request.correction, result);
            if (group.front().code.starts_with(SegmentCodePrefix))
                chain.Add(group.front(), target, result);
        }
    }

    result.warningCount = int(result.warnings.size());
    if (result.groups == 0) {
        result.rows.clear();
        result.message = "未能从 HVS 生成三角高程计算数据";
        return result;
    }
    result.dataPath = request.firstOutputPath;
    result.tablePath = request.secondOutputPath;
    result.message = "HVS 已转换为三角高程计算数据，groups=" + std::to_string(result.groups) +
                     ", handbookRows=" + std::to_string(result.rows.size()) +
                     ", warnings=" + std::to_string(result.warningCount);
    result.success = true;
    return result;
}

} // namespace JqAlgorithm
