#include "levelling/StationBookReduction.h"

#include "AngleUnits.h"
#include "levelling/SightReduction.h"
#include "text/AngleText.h"
#include "text/TextColumns.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <ranges>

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

using Targets = std::span<TwoRoundTargetReduction>;

bool IsReduced(const TwoRoundTargetReduction& target)
{
    return !target.rounds.empty();
}

/// Moves the target of the lowest rank to the front: of equal ones, the first observed.
template <class Rank>
void BringForward(Targets targets, Rank rank)
{
    const auto first = std::ranges::min_element(targets, {}, rank);
    if (first != targets.end())
        std::rotate(targets.begin(), first, first + 1);
}

/// Tells the back target where each shot has a name of its own.
bool IsInDirectionOf(const TwoRoundTargetReduction& target,
                     const TriangleHeightObservation& orientation)
{
    constexpr double ToleranceDegrees = 1;
    return target.hasCountedName && orientation.HasDistance() &&
           std::abs(std::remainder(PackedDmsToDegrees(target.horizontalAngle) -
                                       PackedDmsToDegrees(orientation.horizontalAngle),
                                   360)) < ToleranceDegrees;
}

/// The back target, the fore target, and then those beside the line. The station's record names
/// its back point and the next one the fore point. Codes tell the rest, or else the direction.
void SortAlongLine(Targets targets, const TriangleHeightObservation& record,
                   const std::string& nextBackPoint)
{
    const auto isNamed = [](const TwoRoundTargetReduction& target, const std::string& name) {
        return !target.hasCountedName && target.pointName == name;
    };
    const auto isCoded = [](const TwoRoundTargetReduction& target) {
        return target.code.starts_with(SegmentCodePrefix);
    };
    const bool hasCodes = std::ranges::count_if(targets, isCoded) >= 2;
    const auto rankByCode = [&](const TwoRoundTargetReduction& target) {
        return !IsReduced(target) ? 5 : hasCodes && !isCoded(target) ? 4 : 3;
    };
    const auto rankAsFore = [&](const TwoRoundTargetReduction& target) {
        return target.code == SegmentEndCode    ? 0
               : isNamed(target, nextBackPoint) ? 1
                                                : rankByCode(target);
    };
    BringForward(targets, [&](const TwoRoundTargetReduction& target) {
        return isNamed(target, record.stationTargetName) ? 0
               : target.code == SegmentStartCode         ? 1
               : rankAsFore(target) < 2                  ? 6
               : IsInDirectionOf(target, record)         ? 2
                                                         : rankByCode(target);
    });
    if (!targets.empty())
        BringForward(targets.subspan(1), rankAsFore);
}

/// By more than the limits of any survey class: on one face something else was sighted, or a prism
/// stood higher than was typed.
bool IsContradictory(const TwoRoundTargetReduction& back, const TwoRoundTargetReduction& fore)
{
    constexpr double LimitSeconds = 30;
    constexpr double SmallestHeightLimit = 0.005; // on short sights the pointing counts
    // The instrument has one index error: what each round leaves possible for 2i must overlap.
    double twoIFrom = -std::numeric_limits<double>::infinity(), twoITo = -twoIFrom;
    for (const auto* target : {&back, &fore}) {
        const double distance = std::max(target->horizontalDistance, 0.1);
        const double limitRad =
            std::max(LimitSeconds / 3600 * RadiansPerDegree, SmallestHeightLimit / distance);
        const auto [lowest, highest] =
            std::ranges::minmax(target->rounds, {}, &TargetRound::heightDifference);
        if (highest.heightDifference - lowest.heightDifference > limitRad * distance)
            return true;
        const double limitSeconds = limitRad / RadiansPerDegree * 3600;
        for (const TargetRound& round : target->rounds) {
            twoIFrom = std::max(twoIFrom, round.twoI - limitSeconds);
            twoITo = std::min(twoITo, round.twoI + limitSeconds);
        }
    }
    return twoIFrom > twoITo;
}

/// Where each shot has a name of its own, only a mark tells anything.
Jump JumpInBook(const SetUp& before, const SetUp& setUp)
{
    if (!before.hasPointNames || !setUp.hasPointNames)
        return setUp.beginsAtMark ? Jump::BeginsLine : Jump::MeansNothing;
    if (setUp.beginsAtMark)
        return IsTurningPointName(before.fore) ? Jump::LeavesTurningPoint : Jump::BeginsLine;
    // A Chinese name ends no section, but stands for a mark here, unless it is every back point's.
    const bool isNamed = !IsTurningPointName(setUp.back) && before.back != setUp.back;
    return isNamed && before.endsAtMark ? Jump::BeginsLine : Jump::IsDoubtful;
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
        const double slope = left[i].HasDistance() ? left[i].slopeDistance : anyDistance;
        const double corrected = DegreesToPackedDms(pair.zenithDegrees);
        const double targetHeight = (left[i].targetHeight + right[i].targetHeight) / 2;
        const auto sight = ComputeTriangleHeight(corrected, slope, {});
        rounds.push_back({left[i].zenithAngle, right[i].zenithAngle, slope, corrected,
                          pair.twoISeconds, targetHeight, sight.heightDifference - targetHeight});
        zenithSum += pair.zenithDegrees;
        twoISum += pair.twoISeconds;
        distanceSum += sight.horizontalDistance;
        heightSum += rounds.back().heightDifference;
        highest = std::max(highest, pair.zenithDegrees);
        lowest = std::min(lowest, pair.zenithDegrees);
    }

    const auto n = double(count);
    TwoRoundTargetReduction target{
        .pointName = group.front().pointName,
        .hasCountedName = group.front().pointName != group.back().pointName,
        .code = group.front().code,
        .horizontalAngle = left.front().horizontalAngle,
        .rounds = std::move(rounds),
        .meanTwoI = twoISum / n,
        .meanCorrectedZenith = DegreesToPackedDms(zenithSum / n),
        .roundDifference = (highest - lowest) * 3600,
        .horizontalDistance = distanceSum / n,
    };
    target.heightDifference =
        heightSum / n + CurvatureAndRefraction(target.horizontalDistance, correction);
    if (correction.applyProjectionCorrection)
        target.heightDifference += correction.projectionCorrection;
    return target;
}

std::vector<StationBookRow> ReduceStation(const StationShots& station,
                                          const std::string& nextBackPoint,
                                          const TriangleHeightCorrection& correction,
                                          std::vector<std::string>& logLines)
{
    const auto log = [&](const std::string& what) {
        logLines.push_back("测站 " + station.Name() + what);
    };
    std::vector<TwoRoundTargetReduction> targets;
    for (Target& group : TargetsOf(station.shots)) {
        const TwoRoundTargetReduction unreduced{.pointName = group.front().pointName,
                                                .hasCountedName = group.front().pointName !=
                                                                  group.back().pointName,
                                                .code = group.front().code};
        const std::string name = " 目标 " + unreduced.pointName;
        if (DropRepeatedShots(group))
            log(name + " 盘左、盘右次数不等，重复的观测未采用");
        if (std::ranges::adjacent_find(group, std::ranges::not_equal_to(),
                                       &TriangleHeightObservation::targetHeight) != group.end())
            log(name + " 的觇高前后不一，每次观测按各自的觇高计算，请核实");
        const auto target = ReduceTwoRoundTarget(group, correction);
        if (!target)
            log(name + " 缺少盘左、盘右或盘左斜距观测，未写入手簿");
        targets.push_back(target.value_or(unreduced));
    }
    SortAlongLine(targets, station.record ? *station.record : TriangleHeightObservation(),
                  nextBackPoint);

    const bool hasFore = targets.size() > 1 && IsReduced(targets[0]) && IsReduced(targets[1]);
    std::vector<StationBookRow> rows;
    for (const TwoRoundTargetReduction& target : targets | std::views::filter(IsReduced)) {
        if (hasFore && &target == &targets[1]) {
            StationBookRow& row = rows.back();
            row.fore = target;
            row.sightDistanceDifference = row.back.horizontalDistance - row.fore.horizontalDistance;
            row.hasFore = true;
            continue;
        }
        rows.push_back({station.Name(), target});
        rows.back().isSidePoint = hasFore && rows.size() > 1;
        if (rows.back().isSidePoint)
            log(" 目标 " + target.pointName + " 不在线路上，未计入高差统计");
    }
    if (!hasFore)
        log(" 缺少前视目标，未计入高差统计");
    return rows;
}

LineSums SumBookSections(std::span<const StationBookRow> rows)
{
    std::vector<SetUp> setUps;
    for (const auto& [station, back, fore, imbalance, hasFore, isSidePoint] : rows)
        if (hasFore)
            setUps.push_back(
                {.station = station,
                 .back = back.pointName,
                 .fore = fore.pointName,
                 .forward = {fore.heightDifference - back.heightDifference,
                             fore.horizontalDistance + back.horizontalDistance},
                 .beginsAtMark = HasLatinLetter(back.pointName) && !back.hasCountedName,
                 .endsAtMark = HasLatinLetter(fore.pointName),
                 .hasPointNames = !back.hasCountedName && !fore.hasCountedName,
                 .isContradictory = IsContradictory(back, fore)});
    constexpr double LimitAtOneKm = 0.080; // of the roughest class
    return SumSections(setUps, JumpInBook, LimitAtOneKm);
}

} // namespace JqAlgorithm
