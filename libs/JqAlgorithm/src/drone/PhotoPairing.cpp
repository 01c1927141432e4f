#include "drone/PhotoPairing.h"

#include "drone/CameraCounter.h"
#include "drone/TrailSearch.h"
#include "gnss/GpsTime.h"
#include "gnss/flights/CameraTrajectory.h"
#include "text/TextColumns.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <ranges>
#include <utility>

namespace JqAlgorithm {
namespace {

using JqDomain::DjiMrkExposure;
using JqShared::AsciiUpper;
using JqShared::FieldAs;

bool IsDigits(std::string_view text)
{
    return !text.empty() && text.find_first_not_of("0123456789") == text.npos;
}

std::vector<std::string_view> WordsOf(std::string_view name)
{
    std::vector<std::string_view> words;
    for (const auto& word : std::views::split(name, '_'))
        words.emplace_back(word.begin(), word.end());
    return words;
}

/// The drone's local time that a photo or an MRK file carries in its name, such as 202405011030 or
/// 20240501103001, in seconds; else not a number.
double TimeInName(std::string_view baseName)
{
    for (const auto word : WordsOf(baseName)) {
        if (!IsDigits(word) || (word.size() != 12 && word.size() != 14))
            continue;
        const auto part = [&](std::size_t from, std::size_t count) {
            return from < word.size() ? *FieldAs<int>(word.substr(from, count)) : 0;
        };
        if (const auto minute = JqDomain::Gnss::CalendarToSeconds(
                part(0, 4), part(4, 2), part(6, 2), part(8, 2), part(10, 2)))
            return *minute + part(12, 2);
    }
    return std::nan("");
}

/// Those whose names begin as the MRK file's does: "100_0002_0001" with "100_0002_Timestamp".
/// People put a place before that, mostly to tell them from others that begin so.
std::vector<std::size_t> PhotosNamedAfter(std::string_view flightName,
                                          std::span<const PhotoFile> names)
{
    const auto stem = flightName.substr(0, flightName.rfind('_') + 1);
    std::vector<std::size_t> found, behindPlace;
    for (std::size_t i = 0; i < names.size() && !stem.empty(); ++i) {
        const std::string_view name = names[i].baseName;
        const auto start = name.find(stem);
        if (start == 0)
            found.push_back(i);
        else if (start != name.npos && !IsDigits(name.substr(start - 1, 1)) &&
                 IsDigits(name.substr(start + stem.size(), 1)))
            behindPlace.push_back(i);
    }
    return found.empty() ? behindPlace : found;
}

/// On the drone's clock.
double TimeOf(const PhotoFile& photo)
{
    const double named = TimeInName(photo.baseName);
    return std::isnan(named) ? photo.record.takenAt : named;
}

/// By how much the drone's clock was ahead, if the first photo that it took after it had begun the
/// MRK file is the flight's first. Not a number when that can't be: no clock is so far off.
double ClockOfFirstPhoto(std::span<const DjiMrkExposure> exposures,
                         std::span<const PhotoFile> photos, std::string_view flightName)
{
    const double begun = TimeInName(flightName);
    double first = INFINITY;
    for (const PhotoFile& photo : photos)
        if (const double time = TimeOf(photo); time >= begun)
            first = std::min(first, time);
    if (exposures.empty() || std::isinf(first))
        return NAN;
    constexpr double TimeZoneStep = 1800, FarOff = 450;
    const double clock = first - Gnss::ExposureTime(exposures.front());
    return std::abs(std::remainder(clock, TimeZoneStep)) < FarOff ? clock : NAN;
}

std::vector<std::size_t> PhotosTakenDuring(std::span<const DjiMrkExposure> exposures, double clock,
                                           std::span<const PhotoFile> photos)
{
    std::vector<std::size_t> during;
    if (exposures.empty() || std::isnan(clock))
        return during;
    const FlightTime flight = TimeOfFlight(exposures);
    for (std::size_t i = 0; i < photos.size(); ++i)
        if (flight.Has(TimeOf(photos[i]) - clock))
            during.push_back(i);
    return during;
}

int LastNumberIn(std::string_view name)
{
    constexpr std::string_view Digits = "0123456789";
    name = name.substr(0, name.find_last_of(Digits) + 1);
    return FieldAs<int>(name.substr(name.find_last_not_of(Digits) + 1)).value_or(-1);
}

/// Photos that were all named anew go by numbers such as that of "村东 (12)", or else by the order
/// in which they were taken; only while none is missing does that tell their numbers.
std::vector<NumberedPhoto> CountedAnew(std::vector<NumberedPhoto> photos,
                                       std::span<const PhotoFile> files, std::size_t exposureCount)
{
    for (NumberedPhoto& photo : photos)
        photo.number = LastNumberIn(files[photo.file].baseName);
    std::ranges::stable_sort(photos, {}, &NumberedPhoto::number);
    const auto isOutOfOrder = [](const NumberedPhoto& one, const NumberedPhoto& next) {
        return one.number < 0 || one.number == next.number || one.takenAt > next.takenAt;
    };
    if (photos.size() > 1 && std::ranges::adjacent_find(photos, isOutOfOrder) == photos.end())
        return photos;
    if (photos.size() != exposureCount ||
        std::ranges::any_of(photos, [](const auto& photo) { return std::isnan(photo.takenAt); }))
        return {};
    std::ranges::stable_sort(photos, {}, &NumberedPhoto::takenAt);
    for (int number = 0; NumberedPhoto & photo : photos)
        photo.number = ++number;
    return photos;
}

/// A drone's lenses name their photos alike up to the number.
std::string_view BeforeNumber(std::string_view baseName)
{
    const auto name = NameWithoutCopyMark(baseName);
    std::size_t number = 0;
    for (const auto word : WordsOf(name))
        if (IsDigits(word))
            number = word.data() - name.data();
    return name.substr(0, number);
}

/// Whether two photos of one number were taken at once; nothing when others must tell. Where no
/// time does, several lenses' photos lie in one folder, and of two with one name one
/// must be a copy: a second flight's photos are renamed like copies when they come into the first
/// one's folder.
std::optional<bool> WereTakenAtOnce(const PhotoFile& one, const PhotoFile& other,
                                    const std::function<bool()>& isCopy)
{
    constexpr double Simultaneous = 3;
    const double apart = std::abs(TimeOf(one) - TimeOf(other));
    if (!std::isnan(apart))
        return apart <= Simultaneous;
    if (NameWithoutCopyMark(one.baseName) == NameWithoutCopyMark(other.baseName))
        return isCopy();
    if (one.folder != other.folder)
        return std::nullopt;
    return BeforeNumber(one.baseName) == BeforeNumber(other.baseName) || isCopy();
}

/// Whether some have the number of another that was taken at another time.
bool AreThereAgain(const std::vector<NumberedPhoto>& byNumber, std::span<const PhotoFile> files,
                   const IsCopy& isCopy)
{
    const NumberedPhoto* first = &byNumber.front();
    return std::ranges::any_of(byNumber, [&](const NumberedPhoto& photo) {
        if (photo.number != first->number)
            first = &photo;
        return &photo != first && WereTakenAtOnce(files[first->file], files[photo.file], [&] {
                                      return !isCopy || isCopy(first->file, photo.file);
                                  }) == false;
    });
}

/// In the order of their numbers. Pictures without one, such as an overview, belong to no exposure.
std::vector<NumberedPhoto> Numbered(std::span<const PhotoFile> files,
                                    std::span<const std::size_t> chosen,
                                    std::span<const DjiMrkExposure> exposures, const IsCopy& isCopy)
{
    std::vector<NumberedPhoto> photos, others;
    for (const std::size_t i : chosen) {
        if (files[i].baseName.empty())
            continue;
        const auto numbered = NumberedPhotoOf(PhotoIndexKey(files[i].baseName));
        auto& photo = (numbered ? photos : others).emplace_back(numbered.value_or(NumberedPhoto()));
        photo.file = i;
        photo.takenAt = TimeOf(files[i]);
        photo.record = files[i].record;
    }
    if (photos.empty())
        photos = CountedAnew(std::move(others), files, exposures.size());
    if (photos.empty())
        return photos;
    std::ranges::stable_sort(photos, {}, &NumberedPhoto::number);
    if (!HaveClock(photos) && !AreThereAgain(photos, files, isCopy)) {
        BeginBehindWidestGap(photos, exposures.size());
    } else {
        std::ranges::stable_sort(photos, {},
                                 [&](const auto& photo) { return files[photo.file].folder; });
        LetRunOn(photos, exposures);
    }
    return photos;
}

/// A copy in another folder belongs to the other lenses' photos by its original.
bool AreOfOneExposure(const std::vector<std::size_t>& photos, std::span<const PhotoFile> names,
                      const IsCopy& isCopy)
{
    std::vector<std::size_t> groups = photos; // of those that are known to belong together
    for (std::size_t i = 0; i < photos.size(); ++i)
        for (std::size_t k = 0; k < i; ++k) {
            const auto atOnce = WereTakenAtOnce(names[photos[k]], names[photos[i]], [&] {
                return !isCopy || isCopy(photos[k], photos[i]);
            });
            if (atOnce == false)
                return false;
            if (atOnce == true)
                std::ranges::replace(groups, std::size_t(groups[i]), std::size_t(groups[k]));
        }
    return std::ranges::count(groups, groups.front()) == std::ssize(groups);
}

/// The flight's own among these photos; nothing when two flights' are mixed up.
std::optional<PhotoPairs> PairNumbered(const std::vector<NumberedPhoto>& photos,
                                       std::span<const DjiMrkExposure> exposures,
                                       std::span<const PhotoFile> files, const IsCopy& isCopy,
                                       const OtherFlights& others)
{
    const PhotoExposures found = FindExposures(exposures, photos, others);
    PhotoPairs pairs{.clock = found.clock};
    pairs.photos.resize(exposures.size());
    for (std::size_t i = 0; i < found.photos.size(); ++i) {
        const auto [exposure, isClear] = found.photos[i];
        auto& list = !isClear   ? pairs.unclear
                     : exposure ? pairs.photos[exposure - exposures.data()]
                                : pairs.withoutExposure;
        list.push_back(photos[i].file);
    }
    const bool areMixed = std::ranges::any_of(pairs.photos, [&](const auto& paired) {
        return paired.size() > 1 && !AreOfOneExposure(paired, files, isCopy);
    });
    return areMixed ? std::nullopt : std::optional(std::move(pairs));
}

std::ptrdiff_t CountMissing(const PhotoPairs& pairs)
{
    return std::ranges::count_if(pairs.photos, [](const auto& taken) { return taken.empty(); });
}

} // namespace

std::string_view NameWithoutCopyMark(std::string_view baseName)
{
    return baseName.substr(0, baseName.find_first_of(" (", baseName.rfind('_') + 1));
}

std::string PhotoIndexKey(std::string_view baseName)
{
    const std::string name = AsciiUpper(NameWithoutCopyMark(baseName));
    std::string key;
    bool followsNumber = false;
    for (const auto word : WordsOf(name)) {
        if (followsNumber && (word == "LV" || word == "RV"))
            return key.append("_").append(word);
        followsNumber = IsDigits(word);
        if (followsNumber)
            key = std::to_string(FieldAs<int>(word).value_or(0));
    }
    return key;
}

std::optional<PhotoPairs> PairPhotos(std::span<const DjiMrkExposure> exposures,
                                     std::span<const PhotoFile> photos, std::string_view flightName,
                                     const IsCopy& isCopy, const OtherFlights& others)
{
    const auto pairAmong = [&](const std::vector<std::size_t>& chosen, bool isNamed) {
        auto pairs = PairNumbered(Numbered(photos, chosen, exposures, isCopy), exposures, photos,
                                  isCopy, isNamed ? OtherFlights{.clock = others.clock} : others);
        if (pairs && isNamed && 4 * pairs->withoutExposure.size() > 3 * chosen.size())
            return std::optional<PhotoPairs>(); // they are another flight's
        if (pairs)
            pairs->isFlightNamed = isNamed;
        return pairs;
    };
    const auto ifAny = [&](std::optional<PhotoPairs> pairs) {
        return pairs && CountMissing(*pairs) < std::ssize(exposures) ? pairs : std::nullopt;
    };
    if (const auto named = PhotosNamedAfter(flightName, photos); !named.empty()) {
        const auto pairs = pairAmong(named, true);
        if (!pairs || CountMissing(*pairs) == 0)
            return pairs;
        // Behind 999 photos a camera begins another folder, and some name the next ones after that.
        const auto during = PhotosTakenDuring(exposures, pairs->clock, photos);
        const auto all = during == named ? pairs : pairAmong(during, true);
        return ifAny(all && CountMissing(*all) < CountMissing(*pairs) ? all : pairs);
    }
    // The first photos may be gone; those that are there tell the clock exactly.
    std::optional<PhotoPairs> pairs;
    std::vector<std::size_t> during;
    double clock = ClockOfFirstPhoto(exposures, photos, flightName);
    for (int pass = 0; pass < 2 && std::isfinite(clock); ++pass) {
        const auto before = std::exchange(during, PhotosTakenDuring(exposures, clock, photos));
        if (pass == 0 || during != before)
            pairs = pairAmong(during, true);
        clock = pairs ? pairs->clock : NAN;
    }
    if (pairs = ifAny(std::move(pairs)); pairs)
        return pairs;
    std::vector<std::size_t> all(photos.size());
    std::iota(all.begin(), all.end(), 0);
    return ifAny(pairAmong(all, false));
}

} // namespace JqAlgorithm
