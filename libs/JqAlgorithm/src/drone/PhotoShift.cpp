#include "drone/PhotoShift.h"

#include "AngleUnits.h"
#include "gnss/flights/CameraTrajectory.h"
#include "text/TextColumns.h"

#include <functional>
#include <numeric>

namespace JqAlgorithm {

using JqDomain::DjiMrkExposure;

namespace {

constexpr double MetresPerDegree = 111320;
constexpr std::size_t SlotsPerLens = NumberedExposures::LastNumber + 1;

/// How well each photo fits its exposure with one shift, from 0 to 1.
using Votes = std::vector<float>;

float Sum(const Votes& votes)
{
    return std::accumulate(votes.begin(), votes.end(), 0.F);
}

/// Whether many photos that are strangers with the best shift fit the other. A few may come from a
/// strip that was flown again.
bool SpeakForBoth(const Votes& best, const Votes& other)
{
    int won = 0;
    for (std::size_t i = 0; i < best.size(); ++i)
        won += other[i] - best[i] > 0.5;
    return won > 3 && 4 * won >= Sum(best);
}

/// Leaves the shifts that do about as well as the best, or none when the photos speak for two. Less
/// than `least` votes say nothing. Returns the best shift's votes.
Votes Narrow(std::vector<int>& shifts, double least, const std::function<Votes(int)>& votesFor)
{
    std::vector<Votes> votes;
    for (const int shift : shifts)
        votes.push_back(votesFor(shift));
    const Votes& best = *std::ranges::max_element(votes, {}, Sum);
    if (Sum(best) < least)
        return best;
    if (std::ranges::any_of(votes, [&](const Votes& other) { return SpeakForBoth(best, other); })) {
        shifts.clear();
        return best;
    }
    const double enough = Sum(best) - std::max(1.5, 0.04 * Sum(best));
    std::erase_if(shifts, [&, i = 0](int) mutable { return Sum(votes[i++]) <= enough; });
    return best;
}

} // namespace

NumberedExposures::NumberedExposures(std::span<const DjiMrkExposure> exposures)
    : m_slots(3 * SlotsPerLens)
{
    int place = 0;
    for (const DjiMrkExposure& exposure : exposures) {
        const auto taken =
            NumberedPhotoOf(exposure.serial).value_or(NumberedPhoto{++place % LastNumber});
        const DjiMrkExposure*& slot = m_slots[taken.lens * SlotsPerLens + taken.number];
        slot = slot ? slot : &exposure;
        m_last = std::max(m_last, taken.number);
    }
}

const DjiMrkExposure* NumberedExposures::Find(const NumberedPhoto& photo, int shift) const
{
    const int number = photo.number - shift;
    return number >= 0 && number <= m_last ? m_slots[photo.lens * SlotsPerLens + number] : nullptr;
}

float NumberedExposures::Nearness(const NumberedPhoto& photo, int shift) const
{
    constexpr double Near = 3; // all photos' own places may be off by that
    constexpr double Far = 25;
    const DjiMrkExposure* exposure = Find(photo, shift);
    if (!exposure) {
        const int number = photo.number - shift;
        return number > 0 && number < m_last;
    }
    if (std::abs(exposure->latitude - photo.record.latitude) > Far / MetresPerDegree)
        return 0; // most are, and this is quick
    const double distance =
        DistanceFromOwnPlace(exposure->latitude, exposure->longitude, photo.record);
    return distance < Far ? float(std::min(1., (Far - distance) / (Far - Near))) : 0;
}

std::optional<int> NumberedExposures::FindShift(std::span<const NumberedPhoto> photos) const
{
    if (photos.empty())
        return std::nullopt;
    const int first = photos.front().number, last = photos.back().number;
    std::vector<int> shifts(last - first + m_last + 1);
    std::iota(shifts.begin(), shifts.end(), first - m_last);

    std::vector<NumberedPhoto> placed, timed;
    for (std::size_t i = 0; i < photos.size(); ++i) {
        if (std::isfinite(photos[i].record.latitude))
            placed.push_back(photos[i]);
        if (std::isfinite(photos[i].takenAt) && i % (1 + photos.size() / 100) == 0)
            timed.push_back(photos[i]);
    }
    const Votes places = Narrow(shifts, 1, [&](int shift) {
        Votes votes;
        for (const NumberedPhoto& photo : placed)
            votes.push_back(Nearness(photo, shift));
        return votes;
    });
    if (shifts.size() > 1)
        Narrow(shifts, 0.8 * double(timed.size()), [&](int shift) {
            constexpr double Same = 1.5; // the names leave out the fractions
            Votes votes;
            double clock = NAN;
            for (const NumberedPhoto& photo : timed) {
                const DjiMrkExposure* exposure = Find(photo, shift);
                const double difference =
                    exposure ? photo.takenAt - Gnss::ExposureTime(*exposure) : clock;
                votes.push_back(exposure && !(std::abs(difference - clock) > Same));
                clock = difference;
            }
            return votes;
        });

    // The photos lie within the flight, unless most are another one's. When the camera began anew,
    // a last line may be lost.
    if (shifts.size() > 1 && 2 * std::ranges::count(places, 0) <= std::ssize(places))
        std::erase_if(shifts, [&](int shift) {
            return shift < 0 || shift >= std::max(first, 1) || last - shift > m_last + (shift == 0);
        });
    return shifts.size() == 1 ? std::optional(shifts.front()) : std::nullopt;
}

std::optional<NumberedPhoto> NumberedPhotoOf(const std::string& key)
{
    const auto number = JqShared::FieldAs<int>(std::string_view(key).substr(0, key.find('_')));
    if (!number || *number < 0 || *number > NumberedExposures::LastNumber)
        return std::nullopt;
    return NumberedPhoto{*number, key.ends_with("_LV") ? 1 : key.ends_with("_RV") ? 2 : 0};
}

double DistanceFromOwnPlace(double latitude, double longitude,
                            const JqDomain::DjiGimbalAngles& photo)
{
    if (latitude == 0 && longitude == 0) // as an MRK line has it without satellites
        return NAN;
    const double east =
        std::remainder(longitude - photo.longitude, 360) * std::cos(latitude * RadiansPerDegree);
    return std::hypot(latitude - photo.latitude, east) * MetresPerDegree;
}

} // namespace JqAlgorithm
