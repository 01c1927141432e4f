#include "drone/CameraCounter.h"

#include "drone/NearestExposures.h"

#include <utility>

namespace JqAlgorithm {
namespace {

constexpr int LastOfFolder = 999;

struct Taken {
    double time; // -INFINITY when nothing tells
    int* number;
};

/// When the drone was nearest to where a photo says that it was taken.
double TimeAtPlace(const FlightMoments::Photo& photo, const NearestExposures& exposures)
{
    const auto* nearest = exposures.Find(photo);
    return nearest && std::abs(nearest->place - photo.place) < MostDistanceFromOwnPlace
               ? nearest->time
               : NAN;
}

std::vector<Taken> InOrder(std::vector<NumberedPhoto>& photos,
                           std::span<const JqDomain::DjiMrkExposure> exposures)
{
    const FlightMoments moments(exposures, photos, {});
    const bool haveTimes = std::ranges::any_of(moments.photos, &FlightMoments::Photo::HasTime);
    const NearestExposures nearest(moments);
    std::vector<Taken> taken;
    for (std::size_t i = 0; i < photos.size(); ++i) {
        const auto& photo = moments.photos[i];
        const double time = haveTimes ? photo.time : TimeAtPlace(photo, nearest);
        taken.push_back({std::isnan(time) ? -INFINITY : time, &photos[i].number});
    }
    std::ranges::stable_sort(taken, {}, &Taken::time);
    return taken;
}

} // namespace

void LetRunOn(std::vector<NumberedPhoto>& photos,
              std::span<const JqDomain::DjiMrkExposure> exposures)
{
    const auto taken = InOrder(photos, exposures);
    const FlightTime flight = TimeOfFlight(exposures);
    const double count = double(exposures.size()),
                 pace = count / std::fmax(1, flight.end - flight.begin);
    double timeBefore = NAN;
    int before = *taken.front().number, counted = 0; // in the folders before
    for (const auto& [time, number] : taken) {
        const double passed = time - timeBefore, shots = std::isfinite(passed) ? passed * pace : 0;
        const int last =
            std::max(before, *number) > LastOfFolder ? NumberedPhoto::LastNumber : LastOfFolder;
        const bool isNext = *number > before && *number - before < last / 2;
        if (!isNext && shots > count) // another flight begins
            counted = 0;
        else if (!isNext)
            counted += last * int(std::lround((before + shots - *number) / last));
        before = std::exchange(*number, *number + counted);
        timeBefore = time;
    }
    std::ranges::stable_sort(photos, {}, &NumberedPhoto::number);
}

void BeginBehindWidestGap(std::vector<NumberedPhoto>& photos, std::size_t exposureCount)
{
    const auto gapBefore = [&](const NumberedPhoto& photo, int last) {
        const NumberedPhoto& before = &photo == &photos.front() ? photos.back() : *(&photo - 1);
        return photo.number - before.number + (&photo == &photos.front() ? last : 0);
    };
    const auto widestGap = [&](int last) {
        return std::ranges::max_element(photos, {},
                                        [=](const auto& photo) { return gapBefore(photo, last); });
    };
    int last = NumberedPhoto::LastNumber;
    auto first = widestGap(last);
    const int count = int(exposureCount), most = photos.back().number;
    if (most <= LastOfFolder && most - photos.front().number >= count)
        if (const auto other = widestGap(LastOfFolder);
            LastOfFolder - gapBefore(*other, LastOfFolder) < count) {
            first = other;
            last = LastOfFolder;
        }
    std::for_each(photos.begin(), first, [=](auto& photo) { photo.number += last; });
    std::rotate(photos.begin(), first, photos.end());
}

} // namespace JqAlgorithm
