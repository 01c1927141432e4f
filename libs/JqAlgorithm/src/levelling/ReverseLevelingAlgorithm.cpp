#include "levelling/ReverseLevelingAlgorithm.h"

#include "levelling/Dl502Sections.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace JqAlgorithm {
namespace {

using namespace JqDomain;

struct Band {
    double low = 0;
    double high = 0;

    double Clamp(double value) const { return std::clamp(value, low, high); }
};

constexpr Band Staff{0.3, 1.8};
constexpr double LargestStep = Staff.high - Staff.low;
constexpr Band SecondForwardSight{3, 49};
constexpr Band ReturnSight{3, 50};
constexpr double StepAgreementLimit = 0.0006;    // between the two pairs of readings
constexpr double ReadingAgreementLimit = 0.0005; // between the two readings of one staff
constexpr double ImbalanceLimit = 3;             // back minus fore distances, summed
constexpr double StationLimit = 250000;          // about what one sheet of a book can hold

struct StationKind {
    Band step;
    double direction = 1; // -1: against the segment's slope
    Band sight;
    double weight = 0; // its share when the steps are balanced
};

constexpr StationKind Steep{{0.5, 1.5}, 1, {3, 30}, 1.5};
constexpr StationKind Gentle{{0.01, 0.5}, 1, {30, 50}, 1.5};
constexpr StationKind GentleAgainst{{0.02, 0.5}, -1, {30, 50}, 0.5};
constexpr StationKind SteepAgainst{{0.5, 1.5}, -1, {3, 30}, 0.5};

struct PlannedStation {
    StationKind kind;
    double step = 0; // back minus fore reading
    bool isPaired = false;
};

class Random {
public:
    explicit Random(std::uint32_t seed) : m_engine(seed) {}

    /// Not the library's distribution, whose values differ between compilers.
    double Uniform(Band band)
    {
        const std::uint64_t low = m_engine() >> 11;
        const std::uint64_t high = m_engine();
        return std::ldexp(double(high << 21 | low), -53) * (band.high - band.low) + band.low;
    }
    double Around(double value, double spread) { return value + Uniform({-spread, spread}); }

private:
    std::mt19937 m_engine;
};

double RoundSight(double distance)
{
    return std::round(distance * 100) / 100;
}

double RoundReading(double reading)
{
    return std::round(reading * 100000) / 100000;
}

double Gradient(const LevelingSegment& segment)
{
    return std::abs(segment.heightDifference) / segment.distance;
}

/// From 0 on level ground towards 1; a half at a gradient of 2 %.
double Steepness(const LevelingSegment& segment)
{
    return Gradient(segment) / (Gradient(segment) + 0.02);
}

double StationCount(const LevelingSegment& segment)
{
    const double length = (1 - Steepness(segment)) * 80 + Steepness(segment) * 33;
    const double step = std::min(length * Gradient(segment), LargestStep);
    const double byDistance = std::max(1.0, std::ceil(segment.distance / length));
    const double byHeight =
        step > 0 ? std::max(1.0, std::ceil(std::abs(segment.heightDifference) / step)) : 1;
    const auto [fewer, more] = std::minmax(byDistance, byHeight);
    return std::ceil((fewer / more * 0.1 + 1) * more);
}

/// Spreads what the steps lack of the total over those that can still grow that way.
void BalanceSteps(std::vector<PlannedStation>& plan, double total)
{
    for (int pass = 0; pass < 200; ++pass) {
        double rest = total;
        for (const PlannedStation& station : plan)
            rest -= station.step;
        double weights = 0;
        for (const PlannedStation& station : plan)
            if (station.step != std::copysign(LargestStep, rest))
                weights += station.kind.weight;
        if (std::abs(rest) < 0.00001 || weights == 0)
            return;
        for (PlannedStation& station : plan)
            station.step = std::clamp(station.step + station.kind.weight * rest / weights,
                                      -LargestStep, LargestStep);
    }
}

std::vector<PlannedStation> PlanStations(const LevelingSegment& segment, Random& random)
{
    const double steepness = Steepness(segment);
    const double sign = segment.heightDifference >= 0 ? 1 : -1;
    std::vector<PlannedStation> plan(std::size_t(StationCount(segment)), PlannedStation());
    for (PlannedStation& station : plan) {
        const double lot = random.Uniform({0, 1});
        station.kind = lot < steepness          ? Steep
                       : lot < steepness + 0.07 ? GentleAgainst
                       : lot < steepness + 0.1  ? SteepAgainst
                                                : Gentle;
        station.step = sign * station.kind.direction * random.Uniform(station.kind.step);
    }
    BalanceSteps(plan, segment.heightDifference);
    for (std::size_t i = 0; i + 1 < plan.size(); ++i) {
        if (random.Uniform({0, 1}) >= 0.3)
            continue;
        PlannedStation &first = plan[i], &second = plan[++i];
        first.step = second.step = (first.step + second.step) / 2;
        first.isPaired = second.isPaired = true;
    }
    return plan;
}

/// From the middle half of the back readings that leave the fore reading on the staff too.
double DrawBackReading(double step, Random& random)
{
    const Band band{Staff.Clamp(Staff.low + step), Staff.Clamp(Staff.high + step)};
    const double quarter = (band.high - band.low) / 4;
    return quarter > 0 ? random.Uniform({band.low + quarter, band.high - quarter}) : band.low;
}

double AgreeingWith(double first, double second)
{
    if (std::abs(first - second) <= ReadingAgreementLimit)
        return second;
    return Staff.Clamp(first + std::copysign(0.00049, second - first));
}

struct Readings {
    double back1 = 0, back2 = 0, fore1 = 0, fore2 = 0;

    bool StepsAgree() const
    {
        return std::abs((back1 - fore1) - (back2 - fore2)) <= StepAgreementLimit;
    }

    void StoreIn(Dl502Station& station) const
    {
        station.back1.staffReading = RoundReading(back1);
        station.back2.staffReading = RoundReading(AgreeingWith(back1, back2));
        station.fore1.staffReading = RoundReading(fore1);
        station.fore2.staffReading = RoundReading(AgreeingWith(fore1, fore2));
    }
};

Readings DrawForwardReadings(double step, Random& random)
{
    Readings read;
    read.back1 = Staff.Clamp(RoundReading(DrawBackReading(step, random)));
    read.fore1 = Staff.Clamp(random.Around(read.back1 - step, 0.0003));
    read.back2 = Staff.Clamp(random.Around(read.back1, 0.0004));
    read.fore2 = Staff.Clamp(random.Around(read.fore1, 0.0004));
    if (!read.StepsAgree())
        read.back2 = Staff.Clamp(random.Around(read.fore2 + (read.back1 - read.fore1), 0.0002));
    return read;
}

Readings DrawReturnReadings(double step, Random& random)
{
    Readings read;
    read.back1 = DrawBackReading(step, random);
    read.back2 = Staff.Clamp(random.Around(read.back1, 0.0004));
    read.fore1 = Staff.Clamp(random.Around(read.back1 - step, 0.0003));
    read.fore2 = Staff.Clamp(random.Around(read.back2 - step, 0.0003));
    if (!read.StepsAgree())
        read.fore2 = Staff.Clamp(random.Around(read.back2 - (read.back1 - read.fore1), 0.0002));
    return read;
}

/// `imbalance` is the sum of back minus fore distances so far.
Dl502Station DrawForwardStation(const PlannedStation& planned, double& imbalance, Random& random)
{
    const Band sight = planned.kind.sight;
    const double back = RoundSight(random.Uniform(sight));
    double fore = sight.Clamp(RoundSight(random.Around(back, 0.95)));
    if (std::abs(imbalance + back - fore) > ImbalanceLimit) {
        const double limit = imbalance > 0 ? ImbalanceLimit : -ImbalanceLimit;
        fore = sight.Clamp(RoundSight(random.Around(limit - imbalance + back, 0.2)));
    }
    imbalance += back - fore;

    Dl502Station station;
    DrawForwardReadings(planned.step, random).StoreIn(station);
    const double step = RunOf(station).heightDifference;
    station.fore1.staffReading = station.back1.staffReading - step;
    station.fore2.staffReading = station.back2.staffReading - step;
    station.back1.sightDistance = back;
    station.fore1.sightDistance = fore;
    station.back2.sightDistance = SecondForwardSight.Clamp(RoundSight(random.Around(back, 0.08)));
    station.fore2.sightDistance = SecondForwardSight.Clamp(RoundSight(random.Around(fore, 0.08)));
    return station;
}

Dl502Station DrawReturnStation(const Dl502Station& forward, Random& random)
{
    Dl502Station station = forward;
    const double step = random.Around(RunOf(forward).heightDifference, 0.0005);
    DrawReturnReadings(step, random).StoreIn(station);
    const auto drawSights = [&random](Dl502Reading& first, Dl502Reading& second) {
        first.sightDistance = ReturnSight.Clamp(random.Around(first.sightDistance, 0.5));
        second.sightDistance = ReturnSight.Clamp(random.Around(first.sightDistance, 0.08));
    };
    drawSights(station.back1, station.back2);
    drawSights(station.fore1, station.fore2);
    return station;
}

/// Sights are lengthened to reach the end point, never shortened: a route may wind.
void StretchSights(std::vector<Dl502Station>& stations, double distance)
{
    double length = 0;
    for (const Dl502Station& station : stations)
        length += station.back1.sightDistance + station.fore1.sightDistance;
    if (distance <= length)
        return;
    for (Dl502Station& station : stations)
        for (auto* reading : {&station.back1, &station.back2, &station.fore1, &station.fore2})
            reading->sightDistance = RoundSight(distance / length * reading->sightDistance);
}

std::string TurningPointName(std::size_t number)
{
    const std::string digits = std::to_string(number);
    return std::string(4 - std::min<std::size_t>(4, digits.size()), '0') + digits;
}

std::vector<Dl502Station> GenerateForwardStations(const LevelingSegment& segment, Random& random)
{
    const auto plan = PlanStations(segment, random);
    std::vector<Dl502Station> stations;
    std::string backName = segment.fromName;
    double imbalance = 0;
    for (std::size_t i = 0; i < plan.size(); ++i) {
        Dl502Station station = DrawForwardStation(plan[i], imbalance, random);
        const bool isLast = i + 1 == plan.size();
        const std::string foreName = isLast ? segment.toName : TurningPointName(i + 1);
        station.back1.pointName = station.back2.pointName = backName;
        station.fore1.pointName = station.fore2.pointName = foreName;
        if (!isLast && !(plan[i].isPaired && plan[i + 1].isPaired))
            backName = foreName;
        stations.push_back(std::move(station));
    }
    StretchSights(stations, segment.distance);
    return stations;
}

} // namespace

std::string ReverseLevelingAlgorithm::CheckSegments(std::span<const LevelingSegment> segments)
{
    int number = 0;
    for (const LevelingSegment& segment : segments) {
        const std::string row = "第 " + std::to_string(++number);
        if (segment.fromName.empty() || segment.toName.empty())
            return row + " 行起点或终点名为空";
        if ((segment.fromName + segment.toName).find_first_of(",\r\n") != std::string::npos)
            return row + " 行点名不能含有逗号或换行";
        if (!std::isfinite(segment.heightDifference))
            return row + " 行高差无效";
        if (!std::isfinite(segment.distance) || segment.distance <= 0)
            return row + " 行距离无效";
        if (!std::isfinite(Gradient(segment)) || StationCount(segment) > StationLimit)
            return row + " 行高差或距离过大";
    }
    return {};
}

std::vector<Dl502Station>
ReverseLevelingAlgorithm::GenerateStations(std::span<const LevelingSegment> segments,
                                           std::uint32_t seed)
{
    Random random(seed);
    std::vector<Dl502Station> forward;
    for (const LevelingSegment& segment : segments)
        std::ranges::move(GenerateForwardStations(segment, random), std::back_inserter(forward));

    std::vector<Dl502Station> stations;
    for (const Dl502Station& station : forward) {
        stations.push_back(station);
        stations.push_back(DrawReturnStation(station, random));
    }
    int number = 0;
    for (Dl502Station& station : stations)
        station.stationNumber = ++number;
    return stations;
}

} // namespace JqAlgorithm
