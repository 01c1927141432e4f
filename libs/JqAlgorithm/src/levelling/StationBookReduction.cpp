#include "levelling/StationBookReduction.h"

#include "levelling/SightReduction.h"
#include "text/AngleText.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace JqAlgorithm {
namespace {

using namespace JqDomain;
using JqShared::DegreesToPackedDms;

constexpr std::size_t ShotsPerTarget = 4;

/// A new name ends a target early, as when only one round was observed. It takes two shots of one
/// name to tell that, because some instruments count the name up with every shot.
Shots FirstTarget(Shots shots)
{
    const Shots group = shots.first(std::min(shots.size(), ShotsPerTarget));
    const auto other = std::ranges::find_if(
        group, [&](const auto& shot) { return shot.pointName != group.front().pointName; });
    return other - group.begin() >= 2 ? Shots(group.begin(), other) : group;
}

bool HasLatinLetter(const std::string& name)
{
    return std::ranges::any_of(
        name, [](char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); });
}

} // namespace

std::optional<TwoRoundTargetReduction>
ReduceTwoRoundTarget(Shots group, const TriangleHeightCorrection& correction)
{
    std::vector<TriangleHeightObservation> left, right;
    for (const auto& shot : group)
        (shot.zenithAngle < 180 ? left : right).push_back(shot);
    if (left.empty() || right.empty())
        return std::nullopt;
    left.resize(2, left.front());
    right.resize(2, right.front());
    if (!left[0].HasDistance() && !left[1].HasDistance())
        return std::nullopt;

    const FacePair round1 = CombineFaces(left[0].zenithAngle, right[0].zenithAngle);
    const FacePair round2 = CombineFaces(left[1].zenithAngle, right[1].zenithAngle);
    TwoRoundTargetReduction target{
        .pointName = group.front().pointName,
        .code = group.front().code,
        .zenithLeft1 = left[0].zenithAngle,
        .zenithRight1 = right[0].zenithAngle,
        .zenithLeft2 = left[1].zenithAngle,
        .zenithRight2 = right[1].zenithAngle,
        .slopeLeft1 = left[left[0].HasDistance() ? 0 : 1].slopeDistance,
        .slopeLeft2 = left[left[1].HasDistance() ? 1 : 0].slopeDistance,
        .targetHeight = group.front().targetHeight,
        .meanTwoI = (round1.twoISeconds + round2.twoISeconds) / 2,
        .twoI1 = round1.twoISeconds,
        .twoI2 = round2.twoISeconds,
        .meanCorrectedZenith =
            DegreesToPackedDms((round1.zenithDegrees + round2.zenithDegrees) / 2),
        .correctedZenith1 = DegreesToPackedDms(round1.zenithDegrees),
        .correctedZenith2 = DegreesToPackedDms(round2.zenithDegrees),
        .roundDifference = std::abs(round1.zenithDegrees - round2.zenithDegrees) * 3600,
    };

    const auto sight1 = ComputeTriangleHeight(target.correctedZenith1, target.slopeLeft1, {});
    const auto sight2 = ComputeTriangleHeight(target.correctedZenith2, target.slopeLeft2, {});
    target.horizontalDistance = (sight1.horizontalDistance + sight2.horizontalDistance) / 2;
    target.heightDifference = (sight1.heightDifference + sight2.heightDifference) / 2 +
                              CurvatureAndRefraction(target.horizontalDistance, correction) -
                              target.targetHeight;
    if (correction.applyProjectionCorrection)
        target.heightDifference += correction.projectionCorrection;
    return target;
}

std::vector<StationBookRow> ReduceStation(const StationShots& station,
                                          const TriangleHeightCorrection& correction,
                                          std::vector<std::string>& logLines)
{
    std::vector<StationBookRow> rows;
    for (Shots rest = station.shots; !rest.empty();) {
        const Shots group = FirstTarget(rest);
        rest = rest.subspan(group.size());
        const auto target = ReduceTwoRoundTarget(group, correction);
        if (!target) {
            logLines.push_back("测站 " + station.Name() + " 目标 " + group.front().pointName +
                               " 缺少盘左、盘右或盘左斜距观测，未写入手簿");
        } else if (rows.empty() || rows.back().hasFore) {
            rows.push_back({.pointName = target->pointName, .back = *target});
        } else {
            StationBookRow& row = rows.back();
            row.fore = *target;
            row.sightDistanceDifference = row.back.horizontalDistance - row.fore.horizontalDistance;
            row.hasFore = true;
        }
    }
    if (rows.empty() || !rows.back().hasFore)
        logLines.push_back("测站 " + station.Name() + " 缺少前视目标，未计入高差统计");
    return rows;
}

std::vector<LevellingSection> SumBookSections(std::span<const StationBookRow> rows)
{
    std::vector<LevellingSection> sections;
    LevellingSection open;
    for (const StationBookRow& row : rows) {
        if (!row.hasFore)
            continue;
        open.endPoint = row.fore.pointName;
        open.forward.heightDifference += row.fore.heightDifference - row.back.heightDifference;
        open.forward.length += row.fore.horizontalDistance + row.back.horizontalDistance;
        const bool isRepeated = !sections.empty() && sections.back().endPoint == open.endPoint;
        if (HasLatinLetter(open.endPoint) && !isRepeated)
            sections.push_back(std::exchange(open, {}));
    }
    if (open.forward.heightDifference != 0 || open.forward.length != 0)
        sections.push_back(open);
    return sections;
}

} // namespace JqAlgorithm
