#include "baseline/CommonEpochs.h"

#include "rinex/SignalChoice.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <unordered_map>

namespace Gorvath {
namespace {

/// Receivers that don't steer their clocks let the tags drift by milliseconds.
constexpr double TagTolerance = 0.1;
/// For that reason a step may fall this short of the interval. The solver allows the same.
constexpr double IntervalSlack = 0.01;
/// Periods are entered to the millisecond.
constexpr double PeriodSlack = 0.0005;

std::vector<std::size_t> InTimeOrder(std::span<const double> times)
{
    std::vector<std::size_t> order(times.size());
    std::iota(order.begin(), order.end(), 0);
    const auto timeOf = [times](std::size_t index) { return times[index]; };
    std::ranges::stable_sort(order, {}, timeOf);
    order.erase(std::ranges::unique(order, {}, timeOf).begin(), order.end());
    return order;
}

void ReadAround(const AssetReader& asset, Period period, const EpochCallback& onEpoch)
{
    asset.ReadEpochs(period.start - 2 * TagTolerance, period.end + 2 * TagTolerance, onEpoch);
}

std::vector<double> ReadTimes(const AssetReader& asset, Period period)
{
    std::vector<double> times;
    ReadAround(asset, period,
               [&](const ObservationEpoch& epoch) { times.push_back(SecondsOf(epoch.time)); });
    return times;
}

std::vector<ObservationEpoch> ReadPaired(const AssetReader& asset, Period period,
                                         const std::vector<EpochPair>& pairs,
                                         std::size_t EpochPair::*station)
{
    std::unordered_map<std::size_t, std::size_t> places;
    for (std::size_t place = 0; place < pairs.size(); ++place)
        places[pairs[place].*station] = place;
    std::vector<ObservationEpoch> epochs(pairs.size());
    std::size_t index = 0;
    ReadAround(asset, period, [&](const ObservationEpoch& epoch) {
        if (const auto place = places.find(index++); place != places.end())
            epochs[place->second] = epoch;
    });
    SignalChoice(epochs).ApplyTo(epochs);
    return epochs;
}

/// To the hundredth of a second; 0 when there is none.
double ShortestStep(const std::vector<ObservationEpoch>& epochs)
{
    double shortest = HUGE_VAL;
    for (std::size_t i = 1; i < epochs.size(); ++i)
        shortest = std::min(shortest, SecondsOf(epochs[i].time) - SecondsOf(epochs[i - 1].time));
    return epochs.size() < 2 ? 0 : std::round(shortest * 100) / 100;
}

} // namespace

double CommonEpochs::TimeOf(std::size_t index) const
{
    return std::clamp(SecondsOf(base[index].time), period.start, period.end);
}

std::vector<EpochPair> PairEpochs(std::span<const double> base, std::span<const double> rover,
                                  Period period, double interval)
{
    const auto baseOrder = InTimeOrder(base), roverOrder = InTimeOrder(rover);
    const auto distance = [&](std::size_t b, std::size_t r) {
        return b < baseOrder.size() && r < roverOrder.size()
                   ? std::abs(base[baseOrder[b]] - rover[roverOrder[r]])
                   : HUGE_VAL;
    };
    std::vector<EpochPair> pairs;
    double due = -HUGE_VAL;
    for (std::size_t b = 0, r = 0; b < baseOrder.size() && r < roverOrder.size();) {
        const EpochPair pair{baseOrder[b], roverOrder[r]};
        const auto [early, late] = std::minmax(base[pair.base], rover[pair.rover]);
        if (late - early > std::min({TagTolerance, distance(b + 1, r), distance(b, r + 1)})) {
            ++(base[pair.base] < rover[pair.rover] ? b : r);
            continue;
        }
        const double time = std::midpoint(early, late);
        if (time >= due && late >= period.start - PeriodSlack &&
            early <= period.end + PeriodSlack) {
            pairs.push_back(pair);
            due = time + interval - IntervalSlack;
        }
        ++b, ++r;
    }
    return pairs;
}

CommonEpochs ReadCommonEpochs(const AssetReader& base, const AssetReader& rover, Period period,
                              double interval)
{
    const auto pairs =
        PairEpochs(ReadTimes(base, period), ReadTimes(rover, period), period, interval);
    CommonEpochs common{ReadPaired(base, period, pairs, &EpochPair::base),
                        ReadPaired(rover, period, pairs, &EpochPair::rover), period};
    common.interval = std::max(interval, ShortestStep(common.base));
    return common;
}

} // namespace Gorvath
