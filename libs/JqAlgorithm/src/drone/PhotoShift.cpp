#include "drone/PhotoShift.h"

#include "AngleUnits.h"
#include "OrderStatistics.h"
#include "gnss/flights/CameraTrajectory.h"
#include "text/TextColumns.h"

#include <complex>
#include <functional>
#include <numeric>

namespace JqAlgorithm {

using JqDomain::DjiMrkExposure;

namespace {

constexpr double MetresPerDegree = 111320;
constexpr double Far = 25; // metres; a photo's own place then speaks against an exposure
constexpr std::size_t SlotsPerLens = NumberedExposures::LastNumber + 1;

/// From where the photo says that it was taken to that place: north and east, roughly, in metres.
std::complex<double> OffsetFromOwnPlace(double latitude, double longitude,
                                        const JqDomain::DjiGimbalAngles& photo)
{
    if (latitude == 0 && longitude == 0) // as an MRK line has it without satellites
        return NAN;
    const double east =
        std::remainder(longitude - photo.longitude, 360) * std::cos(latitude * RadiansPerDegree);
    return std::complex(latitude - photo.latitude, east) * MetresPerDegree;
}

/// How near the exposure is to where the photo says that it was taken, from 0 to 1.
float Nearness(const DjiMrkExposure& exposure, const NumberedPhoto& photo)
{
    constexpr double Near = 3; // metres; all photos' own places may be off by that
    if (std::abs(exposure.latitude - photo.record.latitude) > Far / MetresPerDegree)
        return 0; // most are, and this is quick
    const double distance =
        DistanceFromOwnPlace(exposure.latitude, exposure.longitude, photo.record);
    return distance < Far ? float(std::min(1., (Far - distance) / (Far - Near))) : 0;
}

/// How well the photos fit their exposures with one shift.
struct Votes {
    float fits = 0;    ///< up to 1 for each photo
    float outside = 0; ///< photos that aren't the flight's

    void Add(std::optional<float> fit)
    {
        fits += fit.value_or(0);
        outside += !fit;
    }
    /// The last lines may be lost, so a few photos outside hardly speak against a shift.
    float Total() const { return fits + 0.7F * std::min(outside, 4.F); }
};

/// Keeps the shifts that have about this share of the best one's votes. When nearly no photo fits
/// with any, the votes say nothing.
void KeepBest(std::vector<int>& shifts, double share, double least,
              const std::function<Votes(int shift)>& votesOf)
{
    std::vector<float> totals;
    float mostFits = 0;
    for (const int shift : shifts) {
        const Votes votes = votesOf(shift);
        totals.push_back(votes.Total());
        mostFits = std::max(mostFits, votes.fits);
    }
    if (mostFits < least)
        return;
    const double enough = std::ranges::max(totals) * share - 1;
    std::vector<int> best;
    for (std::size_t i = 0; i < shifts.size(); ++i)
        if (totals[i] > enough)
            best.push_back(shifts[i]);
    shifts = best;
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

double NumberedExposures::Scatter(const Photos& photos, int shift) const
{
    constexpr double Enough = 20;
    constexpr double Exact = 0.01; // square metres
    std::complex<double> sum;
    double squares = 0, count = 0;
    for (const NumberedPhoto& photo : photos) {
        const DjiMrkExposure* exposure = Find(photo, shift);
        const auto offset =
            exposure ? OffsetFromOwnPlace(exposure->latitude, exposure->longitude, photo.record)
                     : NAN;
        if (std::isnan(std::norm(offset)))
            continue;
        sum += offset;
        squares += std::norm(offset);
        ++count;
    }
    return count < Enough ? INFINITY : Exact + squares / count - std::norm(sum / count);
}

void NumberedExposures::NarrowByPlaces(std::vector<int>& shifts, const Photos& photos) const
{
    constexpr double Share = 0.98; // places don't tell closer shifts apart
    const auto isOnTheWay = [this](const NumberedPhoto& photo) {
        return std::ranges::any_of(m_slots, [&](const DjiMrkExposure* exposure) {
            return exposure && Nearness(*exposure, photo) > 0;
        });
    };
    // Some are enough to tell photos from their neighbours. An odd step meets all that lie between.
    Photos placed;
    for (std::size_t i = 0; i < photos.size(); i += photos.size() / 200 | 1)
        if (isOnTheWay(photos[i]))
            placed.push_back(photos[i]);
    KeepBest(shifts, Share, 1, [&](int shift) {
        Votes votes;
        for (const NumberedPhoto& photo : placed) {
            const DjiMrkExposure* exposure = Find(photo, shift);
            votes.Add(exposure ? std::optional(Nearness(*exposure, photo)) : std::nullopt);
        }
        return votes;
    });

    // On a slow flight, exact places still tell.
    double least = INFINITY;
    for (const int shift : shifts)
        least = std::min(least, Scatter(placed, shift));
    std::erase_if(shifts, [&](int shift) {
        const double scatter = Scatter(placed, shift);
        return std::isfinite(scatter) && scatter > 4 * least;
    });
}

std::vector<double> NumberedExposures::KnownClocks(const Photos& photos, int shift) const
{
    std::vector<double> clocks;
    for (const NumberedPhoto& photo : photos)
        if (const double clock = ClockBy(photo, Find(photo, shift)); std::isfinite(clock))
            clocks.push_back(clock);
    return clocks;
}

void NumberedExposures::NarrowByTimes(std::vector<int>& shifts, const Photos& photos) const
{
    constexpr double Same = 1.5;           // the photos leave out the fractions
    constexpr std::size_t Quick = 500'000; // looks at a photo's exposure
    Photos timed, some;
    std::ranges::copy_if(photos, std::back_inserter(timed),
                         [](const NumberedPhoto& photo) { return std::isfinite(photo.takenAt); });
    if (timed.empty() || timed.front().takenAt == timed.back().takenAt) // the clock stood still
        return;
    const std::size_t step = 1 + shifts.size() * timed.size() / Quick;
    for (std::size_t i = 0; i < timed.size(); i += step)
        some.push_back(timed[i]);
    KeepBest(shifts, 1, 0.5 * double(some.size()), [&](int shift) {
        Votes votes;
        const double usual = MedianOf(KnownClocks(some, shift)); // even if it was set in flight
        double before = NAN;
        for (const NumberedPhoto& photo : some) {
            const double clock = ClockBy(photo, Find(photo, shift));
            const bool isOwn = std::abs(clock - usual) < MostClockError;
            votes.Add(isOwn ? std::optional<float>(!(std::abs(clock - before) > Same))
                            : std::nullopt);
            before = isOwn ? clock : before;
        }
        return votes;
    });
}

std::vector<int> NumberedExposures::FindShifts(const Photos& photos) const
{
    if (photos.empty())
        return {};
    const int first = photos.front().number, last = photos.back().number;
    std::vector<int> shifts(last - first + m_last + 1);
    std::iota(shifts.begin(), shifts.end(), first - m_last);
    NarrowByPlaces(shifts, photos);
    for (int pass = 0; pass < 2 && shifts.size() > 1; ++pass) // all photos are for a few shifts
        NarrowByTimes(shifts, photos);
    return shifts;
}

void NumberedExposures::NarrowByNumbers(std::vector<int>& shifts, const Photos& photos) const
{
    // The photos lie within the flight. Its last line may be lost, unless they are as many as all.
    const int first = photos.front().number, last = photos.back().number;
    const bool mayLackLine = last - first + 1 < m_last;
    std::erase_if(shifts, [&](int shift) {
        return shift < 0 || shift >= std::max(first, 1) ||
               last - shift > m_last + (shift == 0 || mayLackLine);
    });
}

std::optional<NumberedPhoto> NumberedPhotoOf(const std::string& key)
{
    const auto number = JqShared::FieldAs<int>(std::string_view(key).substr(0, key.find('_')));
    if (!number || *number < 0 || *number > NumberedExposures::LastNumber)
        return std::nullopt;
    return NumberedPhoto{*number, key.ends_with("_LV") ? 1 : key.ends_with("_RV") ? 2 : 0};
}

double ClockBy(const NumberedPhoto& photo, const DjiMrkExposure* exposure)
{
    return exposure ? photo.takenAt - Gnss::ExposureTime(*exposure) : NAN;
}

double DistanceFromOwnPlace(double latitude, double longitude,
                            const JqDomain::DjiGimbalAngles& photo)
{
    return std::abs(OffsetFromOwnPlace(latitude, longitude, photo));
}

double DistanceFromOwnPlace(const NumberedPhoto& photo, const DjiMrkExposure* exposure)
{
    return exposure ? DistanceFromOwnPlace(exposure->latitude, exposure->longitude, photo.record)
                    : NAN;
}

} // namespace JqAlgorithm
