#include "levelling/Dl502Sections.h"

#include <algorithm>

namespace JqAlgorithm {
namespace {

using namespace JqDomain;

bool IsMark(const std::string& name)
{
    return name.empty() || name.find_first_not_of("0123456789") != name.npos;
}

SetUp SetUpOf(const Dl502Station& station)
{
    const std::string &back = station.back1.pointName, &fore = station.fore1.pointName;
    return {.station = std::to_string(station.stationNumber),
            .back = back,
            .fore = fore,
            .forward = RunOf(station),
            .beginsAtMark = IsMark(back),
            .endsAtMark = IsMark(fore)};
}

std::vector<SetUp> PairsOf(Dl502Stations stations)
{
    std::vector<SetUp> pairs;
    for (std::size_t i = 0; i + 1 < stations.size(); i += 2) {
        pairs.push_back(SetUpOf(stations[i]));
        pairs.back().station = std::to_string(pairs.size()); // as the sheets of both runs count
        pairs.back().backward = RunOf(stations[i + 1]);
    }
    return pairs;
}

SharedBackPoint SharedBackPointIn(bool isSimulated)
{
    return isSimulated ? SharedBackPoint::IsOnTheWay : SharedBackPoint::IsDoubtful;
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
    return SumSections(setUps, SharedBackPointIn(isSimulated));
}

LineSums SumRoundTripSections(Dl502Stations stations, bool isSimulated)
{
    return SumSections(PairsOf(stations), SharedBackPointIn(isSimulated));
}

std::vector<LevellingSection> PairRoundTripStations(Dl502Stations stations, bool isSimulated)
{
    return ListSetUps(PairsOf(stations), SharedBackPointIn(isSimulated));
}

std::string FindUnpairedStations(Dl502Stations stations)
{
    for (std::size_t i = 0; i + 1 < stations.size(); i += 2) {
        const Dl502Station &out = stations[i], &back = stations[i + 1];
        if (out.back1.pointName != back.back1.pointName ||
            out.fore1.pointName != back.fore1.pointName)
            return "第 " + std::to_string(i + 1) + "、" + std::to_string(i + 2) +
                   " 测站的后视点或前视点不同，往返测未逐站交替，请核实高差统计；"
                   "先往后返的数据请用 DL502 往测手簿";
    }
    return {};
}

} // namespace JqAlgorithm
