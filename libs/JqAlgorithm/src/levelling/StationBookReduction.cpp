#include "levelling/StationBookReduction.h"

#include "levelling/SightReduction.h"
#include "text/AngleText.h"
#include "text/TextColumns.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace JqAlgorithm {
namespace {

using namespace JqDomain;
using JqShared::DegreesToPackedDms;
using JqShared::PackedDmsToDegrees;

using Target = std::vector<TriangleHeightObservation>;

constexpr std::size_t CountedShotsPerTarget = 4;

/// "P7" and "P8", as some instruments name two shots at one target.
bool CountsUp(const std::string& name, const std::string& next)
{
    const auto digits = [](const std::string& text) {
        return text.find_last_not_of("0123456789") + 1; // npos + 1 is 0
    };
    const std::size_t start = digits(name), nextStart = digits(next);
    return name.substr(0, start) == next.substr(0, nextStart) &&
           JqShared::FieldAs<long>(name.substr(start)).value_or(-2) + 1 ==
               JqShared::FieldAs<long>(next.substr(nextStart)).value_or(-2);
}

/// Shots with one name are one target, in whatever order they were taken. Where the name counts up
/// with every shot, four are.
std::vector<Target> TargetsOf(Shots shots)
{
    std::vector<Target> targets;
    const auto isNamed = [&](const std::string& name) {
        return std::ranges::count(shots, name, &TriangleHeightObservation::pointName) > 1;
    };
    for (const auto& shot : shots) {
        const bool named = isNamed(shot.pointName);
        const auto continues = [&](const Target& target) {
            const std::string& last = target.back().pointName;
            return named ? last == shot.pointName
                         : &target == &targets.back() && target.size() < CountedShotsPerTarget &&
                               !isNamed(last) && CountsUp(last, shot.pointName);
        };
        const auto target = std::ranges::find_if(targets, continues);
        if (target == targets.end())
            targets.push_back({shot});
        else
            target->push_back(shot);
    }
    return targets;
}

/// Where one face has more shots than the other, some were taken again: of the two most alike the
/// later goes, unless it alone measured the distance.
bool DropRepeatedShots(Target& target)
{
    const auto isLeft = [](const auto& shot) { return shot.zenithAngle < 180; };
    const std::size_t whole = target.size();
    for (;;) {
        const std::size_t left = std::ranges::count_if(target, isLeft);
        const std::size_t right = target.size() - left;
        if (left == right || std::max(left, right) <= 2)
            return target.size() < whole;
        auto repeated = target.end();
        double closest = 360;
        for (auto shot = target.begin(); shot != target.end(); ++shot)
            for (auto again = shot + 1; again != target.end(); ++again)
                if (const double apart = std::abs(PackedDmsToDegrees(shot->zenithAngle) -
                                                  PackedDmsToDegrees(again->zenithAngle));
                    isLeft(*shot) == (left > right) && isLeft(*again) == (left > right) &&
                    apart < closest) {
                    closest = apart;
                    repeated = again->HasDistance() && !shot->HasDistance() ? shot : again;
                }
        target.erase(repeated);
    }
}

bool HasLatinLetter(const std::string& name)
{
    return std::ranges::any_of(
        name, [](char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); });
}

bool BeginsAnotherLine(const StationBookRow& before, const StationBookRow& row)
{
    return HasLatinLetter(row.back.pointName) && !row.back.hasCountedName &&
           row.back.pointName != before.fore.pointName;
}

} // namespace

std::optional<TwoRoundTargetReduction>
ReduceTwoRoundTarget(Shots group, const TriangleHeightCorrection& correction)
{
    std::vector<TriangleHeightObservation> left, right;
    for (const auto& shot : group)
        (shot.zenithAngle < 180 ? left : right).push_back(shot);
    const auto measured = std::ranges::find_if(left, &TriangleHeightObservation::HasDistance);
    if (measured == left.end() || right.empty())
        return std::nullopt;

    const double anyDistance = measured->slopeDistance;
    const std::size_t count = std::max({left.size(), right.size(), std::size_t(2)});
    left.resize(count, left.front());
    right.resize(count, right.front());
    std::vector<TargetRound> rounds;
    double zenithSum = 0, twoISum = 0, distanceSum = 0, heightSum = 0;
    double highest = -1000, lowest = 1000;
    for (std::size_t i = 0; i < count; ++i) {
        const FacePair pair = CombineFaces(left[i].zenithAngle, right[i].zenithAngle);
        rounds.push_back({left[i].zenithAngle, right[i].zenithAngle,
                          left[i].HasDistance() ? left[i].slopeDistance : anyDistance,
                          DegreesToPackedDms(pair.zenithDegrees), pair.twoISeconds});
        const auto sight =
            ComputeTriangleHeight(rounds[i].correctedZenith, rounds[i].slopeLeft, {});
        zenithSum += pair.zenithDegrees;
        twoISum += pair.twoISeconds;
        distanceSum += sight.horizontalDistance;
        heightSum += sight.heightDifference;
        highest = std::max(highest, pair.zenithDegrees);
        lowest = std::min(lowest, pair.zenithDegrees);
    }

    const auto n = double(count);
    TwoRoundTargetReduction target{
        .pointName = group.front().pointName,
        .hasCountedName = group.front().pointName != group.back().pointName,
        .code = group.front().code,
        .rounds = std::move(rounds),
        .targetHeight = group.front().targetHeight,
        .meanTwoI = twoISum / n,
        .meanCorrectedZenith = DegreesToPackedDms(zenithSum / n),
        .roundDifference = (highest - lowest) * 3600,
        .horizontalDistance = distanceSum / n,
    };
    target.heightDifference = heightSum / n +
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
    for (Target& group : TargetsOf(station.shots)) {
        if (DropRepeatedShots(group))
            logLines.push_back("测站 " + station.Name() + " 目标 " + group.front().pointName +
                               " 盘左、盘右次数不等，重复的观测未采用");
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
    const auto isOpen = [&open] {
        return open.forward.heightDifference != 0 || open.forward.length != 0;
    };
    const StationBookRow* before = nullptr;
    for (const StationBookRow& row : rows) {
        if (!row.hasFore)
            continue;
        if (before && BeginsAnotherLine(*before, row)) {
            if (isOpen())
                sections.push_back(std::exchange(open, {}));
            open.startPoint = row.back.pointName;
        }
        before = &row;
        open.endPoint = row.fore.pointName;
        open.forward.heightDifference += row.fore.heightDifference - row.back.heightDifference;
        open.forward.length += row.fore.horizontalDistance + row.back.horizontalDistance;
        const bool isRepeated = !sections.empty() && open.startPoint.empty() &&
                                sections.back().endPoint == open.endPoint;
        if (HasLatinLetter(open.endPoint) && !isRepeated)
            sections.push_back(std::exchange(open, {}));
    }
    if (isOpen())
        sections.push_back(open);
    return sections;
}

} // namespace JqAlgorithm
