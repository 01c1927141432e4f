#include "foundation/ResidualList.h"

#include "foundation/SolverNumbers.h"

#include <span>

namespace mostrane {
namespace {

constexpr double UnitsPerMetre = 10000;
constexpr int DaysFrom1980To2000 = 7305;

} // namespace

std::uint32_t tResVal::SecondOf(const Epoch& time)
{
    return std::uint32_t(time.day + DaysFrom1980To2000) * SecondsPerDay + time.second;
}

Epoch tResVal::Time() const
{
    return {int(second / SecondsPerDay) - DaysFrom1980To2000, int(second % SecondsPerDay)};
}

void ResidualList::AddSatResidual(int frequency, int satellite, const Epoch& time, double metres)
{
    if (satellite < 1 || satellite > MaxSatellite)
        return;
    std::uint8_t& place = m_places[satellite];
    if (place == 0) {
        const auto emptied = std::ranges::find(m_emptied, satellite, &SatResList::satellite);
        m_satellites.push_back(emptied != m_emptied.end() ? std::move(*emptied)
                                                          : SatResList{satellite});
        place = static_cast<std::uint8_t>(m_satellites.count());
    }
    m_satellites[place - 1].residuals[frequency != 0].push_back(
        {tResVal::SecondOf(time), SaturatedInt(metres * UnitsPerMetre)});
}

void ResidualList::clear()
{
    m_emptied.clear();
    for (SatResList& entry : m_satellites) {
        for (tResValueList& series : entry.residuals)
            series.clear();
        m_emptied.push_back(std::move(entry));
    }
    m_satellites.clear();
    m_places = {};
}

const Residual& ResidualList::Find(int satellite) const
{
    return m_satellites.FindBy(&SatResList::satellite, satellite).residuals;
}

SpanStatistics ResidualStats(const Residual& residual, int frequency, const Epoch& start,
                             const Epoch& end)
{
    const tResValueList& series = residual[frequency != 0];
    const auto first =
        std::ranges::lower_bound(series, tResVal::SecondOf(start), {}, &tResVal::second);
    const auto last =
        std::ranges::upper_bound(first, series.end(), tResVal::SecondOf(end), {}, &tResVal::second);
    const std::span samples(first, last);
    if (samples.empty())
        return {};

    const double count = double(samples.size());
    double sum = 0;
    for (const tResVal& sample : samples)
        sum += sample.value;
    const double mean = sum / count;
    double scatter = 0;
    for (const tResVal& sample : samples)
        scatter += Square(sample.value - mean);
    const double variance = scatter / count;
    return {mean / UnitsPerMetre, std::sqrt(variance) / UnitsPerMetre,
            std::sqrt(variance + mean * mean) / UnitsPerMetre};
}

} // namespace mostrane
