#include "levelling/Dl502Sections.h"

#include <algorithm>
#include <cmath>

namespace JqAlgorithm {
namespace {

using namespace JqDomain;

// Beyond the limits of any survey class: for two readings of a staff from one set-up, and for the
// heights of a station's two runs, and of a section's, which grows with the root of its length.
constexpr double ReadingLimit = 0.005;
constexpr double RunLimit = 0.012;
constexpr double LimitAtOneKm = 0.040;

bool AreApart(double value, double again, double limit)
{
    return std::abs(value - again) > limit;
}

SetUp SetUpOf(const Dl502Station& station)
{
    const std::string &back = station.back1.pointName, &fore = station.fore1.pointName;
    const bool isContradictory =
        AreApart(station.back1.staffReading, station.back2.staffReading, ReadingLimit) ||
        AreApart(station.fore1.staffReading, station.fore2.staffReading, ReadingLimit);
    return {.station = std::to_string(station.stationNumber),
            .back = back,
            .fore = fore,
            .forward = RunOf(station),
            .endsAtMark = !IsTurningPointName(fore),
            .isContradictory = isContradictory};
}

std::vector<SetUp> PairsOf(Dl502Stations stations)
{
    std::vector<SetUp> pairs;
    for (std::size_t i = 0; i + 1 < stations.size(); i += 2) {
        const SetUp back = SetUpOf(stations[i + 1]);
        SetUp& pair = pairs.emplace_back(SetUpOf(stations[i]));
        pair.station = std::to_string(pairs.size()); // as the sheets of both runs count
        pair.backward = back.forward;
        pair.isContradictory |=
            back.isContradictory ||
            AreApart(pair.forward.heightDifference, pair.backward.heightDifference, RunLimit);
    }
    return pairs;
}

/// Two turning points were sighted from one back point.
bool IsForked(const SetUp& before, const SetUp& setUp)
{
    return !before.endsAtMark && before.back == setUp.back && before.fore != setUp.fore;
}

/// After a fork both set-ups count: the first turning point may have been given up.
Jump MeasuredJump(const SetUp& before, const SetUp& setUp)
{
    if (IsForked(before, setUp) || IsTurningPointName(setUp.back))
        return Jump::IsDoubtful;
    return before.endsAtMark ? Jump::BeginsLine : Jump::LeavesTurningPoint;
}

/// Simulated lines are made with forks, and may run between points that are named by digits.
Jump SimulatedJump(const SetUp& before, const SetUp& setUp)
{
    if (IsForked(before, setUp))
        return Jump::MeansNothing;
    return IsTurningPointName(setUp.back) ? Jump::IsDoubtful : Jump::BeginsLine;
}

JumpRule JumpRuleOf(bool isSimulated)
{
    return isSimulated ? SimulatedJump : MeasuredJump;
}

} // namespace

LevellingRun RunOf(const Dl502Station& station)
{
    const auto& [back1, back2, fore1, fore2, number] = station;
    return {
        ((back2.staffReading - fore2.staffReading) + (back1.staffReading - fore1.staffReading)) / 2,
        (fore2.sightDistance + fore1.sightDistance) / 2 +
            (back2.sightDistance + back1.sightDistance) / 2};
}

bool IsForwardStation(const Dl502Station& station)
{
    return station.stationNumber % 2 == 1;
}

LineSums SumOneWaySections(Dl502Stations stations, bool isSimulated)
{
    std::vector<SetUp> setUps;
    std::ranges::transform(stations, std::back_inserter(setUps), SetUpOf);
    return SumSections(setUps, JumpRuleOf(isSimulated), LimitAtOneKm);
}

LineSums SumRoundTripSections(Dl502Stations stations, bool isSimulated)
{
    return SumSections(PairsOf(stations), JumpRuleOf(isSimulated), LimitAtOneKm);
}

std::vector<LevellingSection> PairRoundTripStations(Dl502Stations stations, bool isSimulated)
{
    return ListSetUps(PairsOf(stations), JumpRuleOf(isSimulated));
}

std::size_t CountPairedStations(Dl502Stations stations)
{
    std::size_t i = 0;
    while (i + 1 < stations.size() &&
           stations[i].back1.pointName == stations[i + 1].back1.pointName &&
           stations[i].fore1.pointName == stations[i + 1].fore1.pointName)
        i += 2;
    return i;
}

} // namespace JqAlgorithm
