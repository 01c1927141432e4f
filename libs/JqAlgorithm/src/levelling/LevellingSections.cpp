#include "levelling/LevellingSections.h"

#include <utility>

namespace JqAlgorithm {
namespace {

using namespace JqDomain;

void AddStation(LevellingRun& sum, const Dl502Station& station)
{
    const LevellingRun run = RunOf(station);
    sum.heightDifference += run.heightDifference;
    sum.length += run.length;
}

bool IsTurningPoint(const std::string& name)
{
    return !name.empty() && name.find_first_not_of("0123456789") == name.npos;
}

bool HaveOneBackPoint(const Dl502Station& one, const Dl502Station& other)
{
    return one.back1.pointName == other.back1.pointName;
}

/// Another line begins where the staff stands on a named point that wasn't the last fore point.
/// On the way, two set-ups may share their back point.
bool BeginsAnotherLine(const Dl502Station& before, const Dl502Station& station)
{
    const std::string &start = station.back1.pointName, &end = before.fore1.pointName;
    return !IsTurningPoint(start) && start != end &&
           !(IsTurningPoint(end) && HaveOneBackPoint(before, station));
}

bool RepeatsSectionEnd(const Dl502Station& station, const Dl502Station& end)
{
    return !station.endsSection && station.fore1.pointName == end.fore1.pointName;
}

} // namespace

LevellingRun RunOf(const Dl502Station& station)
{
    const auto& [back1, back2, fore1, fore2, number, endsSection] = station;
    return {
        ((back2.staffReading - fore2.staffReading) + (back1.staffReading - fore1.staffReading)) / 2,
        (fore2.sightDistance + fore1.sightDistance) / 2 +
            (back2.sightDistance + back1.sightDistance) / 2};
}

bool IsForwardStation(const Dl502Station& station)
{
    return station.stationNumber % 2 == 1;
}

void MarkSectionEnds(std::span<Dl502Station> stations)
{
    std::string lastEnd;
    const Dl502Station* before = nullptr;
    for (Dl502Station& station : stations) {
        if (before && BeginsAnotherLine(*before, station) && !HaveOneBackPoint(*before, station))
            lastEnd.clear();
        before = &station;
        const std::string& name = station.fore1.pointName;
        const bool isLast = &station == &stations.back();
        station.endsSection = name != lastEnd && (isLast || !IsTurningPoint(name));
        if (station.endsSection)
            lastEnd = name;
    }
}

std::vector<LevellingSection> SumOneWaySections(Dl502Stations stations)
{
    std::vector<LevellingSection> sections;
    LevellingSection open;
    const auto close = [&] {
        if (open.forward.heightDifference != 0 || open.forward.length != 0)
            sections.push_back(std::exchange(open, {}));
    };
    const Dl502Station* before = nullptr;
    for (const Dl502Station& station : stations) {
        if (before && BeginsAnotherLine(*before, station)) {
            close();
            open.startPoint = station.back1.pointName;
        }
        before = &station;
        AddStation(open.forward, station);
        open.endPoint = station.fore1.pointName;
        if (station.endsSection)
            close();
    }
    return sections;
}

std::vector<LevellingSection> SumRoundTripSections(Dl502Stations stations)
{
    std::vector<LevellingSection> sections;
    LevellingSection open;
    const auto add = [&open](const Dl502Station& station) {
        AddStation(IsForwardStation(station) ? open.forward : open.backward, station);
    };
    const auto close = [&] {
        if (open.forward.heightDifference != 0 || open.backward.heightDifference != 0)
            sections.push_back(open);
        open = {};
    };
    const Dl502Station* before = nullptr; // on the way out
    for (std::size_t i = 0; i < stations.size(); ++i) {
        const Dl502Station& station = stations[i];
        if (IsForwardStation(station)) {
            if (before && BeginsAnotherLine(*before, station)) {
                close();
                open.startPoint = station.back1.pointName;
            }
            before = &station;
        }
        add(station);
        open.endPoint = station.fore1.pointName;
        if (!station.endsSection)
            continue;
        if (i + 1 < stations.size() && RepeatsSectionEnd(stations[i + 1], station))
            add(stations[++i]);
        close();
    }
    return sections;
}

std::vector<LevellingSection> PairRoundTripStations(Dl502Stations stations)
{
    std::vector<LevellingSection> pairs;
    for (std::size_t i = 0; i + 1 < stations.size(); i += 2) {
        pairs.push_back({stations[i].fore1.pointName, RunOf(stations[i]), RunOf(stations[i + 1])});
        if (i > 0 && BeginsAnotherLine(stations[i - 2], stations[i]))
            pairs.back().startPoint = stations[i].back1.pointName;
    }
    return pairs;
}

std::vector<std::string> CheckRoundTripPairs(Dl502Stations stations)
{
    std::vector<std::string> warnings;
    for (std::size_t i = 0; i + 1 < stations.size() && warnings.empty(); i += 2) {
        const Dl502Station &out = stations[i], &back = stations[i + 1];
        if (out.back1.pointName != back.back1.pointName ||
            out.fore1.pointName != back.fore1.pointName)
            warnings.push_back("第 " + std::to_string(i + 1) + "、" + std::to_string(i + 2) +
                               " 测站的后视点或前视点不同，往返测未逐站交替，请核实高差统计");
    }
    return warnings;
}

} // namespace JqAlgorithm
