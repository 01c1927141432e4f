#include "drone/PhotoTrail.h"

#include "OrderStatistics.h"

#include <array>

namespace JqAlgorithm {

using JqDomain::DjiMrkExposure;

namespace {

/// The middle of the second that holds most: the photos leave out its fractions.
double MiddleOfFullestSecond(std::vector<double>& clocks)
{
    constexpr double Second = 1.1; // with what a shutter varies
    std::ranges::sort(clocks);
    double middle = NAN;
    std::ptrdiff_t most = 0;
    for (auto last = clocks.begin(), first = last; last != clocks.end(); ++last) {
        while (*last - *first > Second)
            ++first;
        if (last - first >= most) {
            most = last - first + 1;
            middle = (*first + *last) / 2;
        }
    }
    return middle;
}

/// The one trail to which all these shifts lead, but for those on which the photos lie far off.
std::optional<PhotoTrail> TrailOf(const NumberedExposures& numbered,
                                  const std::vector<NumberedPhoto>& photos,
                                  const std::vector<int>& shifts)
{
    constexpr std::size_t Most = 10; // where some shots were lost
    constexpr double FarOff = 16;    // metres of reach; all places may be off by a few metres
    if (shifts.empty() || shifts.size() > Most)
        return std::nullopt;
    std::vector<PhotoTrail> trails;
    for (const int shift : shifts)
        trails.emplace_back(numbered, photos, shift);
    const PhotoTrail& best = *std::ranges::min_element(trails, {}, &PhotoTrail::Reach);
    const bool isOnlyOne = std::ranges::all_of(trails, [&](const PhotoTrail& other) {
        return other.Shifts() == best.Shifts() || other.Reach() > best.Reach() + FarOff;
    });
    return isOnlyOne ? std::optional(best) : std::nullopt;
}

} // namespace

PhotoTrail::PhotoTrail(const NumberedExposures& exposures, const Photos& photos, int shift)
    : m_exposures(exposures), m_photos(photos), m_shifts(photos.size(), shift)
{
    // Until lost shots are known, more than half of the photos may be at their neighbours'.
    m_reach = 1 + 5 * Quantile(KnownDistances(), 0.25);
    m_clock = UsualClock();
    FollowShift();
    m_reach = 1 + 4 * Quantile(KnownDistances(), 0.75);
}

const DjiMrkExposure* PhotoTrail::Exposure(std::size_t photo) const
{
    return m_exposures.Find(m_photos[photo], m_shifts[photo]);
}

const DjiMrkExposure* PhotoTrail::OwnExposure(std::size_t photo) const
{
    const DjiMrkExposure* exposure = Exposure(photo);
    const bool isOfAnotherTime =
        std::abs(ClockBy(m_photos[photo], exposure) - m_clock) > MostClockError;
    return IsNear(m_photos[photo], exposure) && !isOfAnotherTime ? exposure : nullptr;
}

bool PhotoTrail::IsNear(const NumberedPhoto& photo, const DjiMrkExposure* exposure) const
{
    return exposure &&
           !(DistanceFromOwnPlace(photo, exposure) > std::min(m_reach, MostDistanceFromOwnPlace));
}

std::vector<double> PhotoTrail::KnownDistances() const
{
    std::vector<double> distances;
    for (std::size_t i = 0; i < m_photos.size(); ++i)
        if (const double distance = DistanceFromOwnPlace(m_photos[i], Exposure(i));
            distance < MostDistanceFromOwnPlace)
            distances.push_back(distance);
    return distances;
}

double PhotoTrail::UsualClock() const
{
    constexpr double Same = 3;
    std::vector<double> clocks;
    for (std::size_t i = 0; i < m_photos.size(); ++i)
        if (const double clock = ClockBy(m_photos[i], Exposure(i));
            std::isfinite(clock) && IsNear(m_photos[i], Exposure(i)))
            clocks.push_back(clock);
    const double usual = MiddleOfFullestSecond(clocks);
    const auto agreeing =
        std::ranges::count_if(clocks, [&](double clock) { return std::abs(clock - usual) < Same; });
    return 2 * agreeing > std::ssize(clocks) ? usual : NAN;
}

double PhotoTrail::Misfit(const NumberedPhoto& photo, int shift) const
{
    constexpr double Rounding = 0.6; // the photos leave out the fractions of a second
    const DjiMrkExposure* exposure = m_exposures.Find(photo, shift);
    const double late = std::abs(ClockBy(photo, exposure) - m_clock) - Rounding;
    return exposure ? std::min(1., std::fmax(DistanceFromOwnPlace(photo, exposure) / m_reach, 0) +
                                       5 * std::fmax(late, 0))
                    : 1;
}

/// The cheapest way through all photos, where each change of the shift costs as much as a few that
/// don't fit.
void PhotoTrail::FollowShift()
{
    constexpr int Most = 100, Shifts = 2 * Most + 1; // lost shots either way
    constexpr double Change = 1.5;
    if (std::isnan(m_clock) || KnownDistances().empty())
        return; // only place and time together tell a lost shot
    const int lowest = m_shifts.front() - Most;
    std::array<double, Shifts> costs{};
    std::vector<std::array<int, Shifts>> before(m_photos.size());
    for (std::size_t i = 0; i < m_photos.size(); ++i) {
        const int cheapest = int(std::ranges::min_element(costs) - costs.begin());
        const double changed = costs[cheapest] + Change;
        for (int shift = 0; shift < Shifts; ++shift) {
            before[i][shift] = costs[shift] <= changed ? shift : cheapest;
            costs[shift] = std::min(costs[shift], changed) + Misfit(m_photos[i], lowest + shift);
        }
    }
    int shift = int(std::ranges::min_element(costs) - costs.begin());
    for (std::size_t i = m_photos.size(); i-- > 0; shift = before[i][shift])
        m_shifts[i] = lowest + shift;
}

std::optional<PhotoTrail> FindTrail(const NumberedExposures& numbered,
                                    const std::vector<NumberedPhoto>& photos, bool areItsOwn)
{
    std::vector<int> shifts = numbered.FindShifts(photos);
    auto trail = TrailOf(numbered, photos, shifts);
    if (trail || shifts.empty() || !areItsOwn)
        return trail;
    numbered.NarrowByNumbers(shifts, photos);
    return TrailOf(numbered, photos, shifts);
}

} // namespace JqAlgorithm
