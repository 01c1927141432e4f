#include "drone/PhotoPairing.h"

#include "drone/PhotoShift.h"
#include "gnss/GpsTime.h"
#include "gnss/flights/CameraTrajectory.h"
#include "text/TextColumns.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <ranges>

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
                                          std::span<const PhotoName> names)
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

std::vector<std::size_t> PhotosTakenDuring(std::span<const DjiMrkExposure> exposures,
                                           double flightTime, std::span<const PhotoName> names)
{
    // The names tell the drone's local time; the MRK file's own shows how far that is from GPS.
    constexpr double TimeZoneStep = 1800, Tolerance = 30;
    std::vector<std::size_t> during;
    if (exposures.empty() || std::isnan(flightTime))
        return during;
    const auto [first, last] =
        std::ranges::minmax(exposures | std::views::transform(Gnss::ExposureTime));
    const double zone = std::round((flightTime - first) / TimeZoneStep) * TimeZoneStep;
    for (std::size_t i = 0; i < names.size(); ++i)
        if (const double time = TimeInName(names[i].baseName) - zone;
            time >= first - Tolerance && time <= last + Tolerance)
            during.push_back(i);
    return during;
}

/// In the order of their numbers. Pictures without one, such as an overview, belong to no exposure.
std::vector<NumberedPhoto> Numbered(std::span<const PhotoName> names,
                                    std::span<const std::size_t> chosen)
{
    constexpr int Half = NumberedExposures::LastNumber / 2;
    std::vector<NumberedPhoto> photos;
    for (const std::size_t i : chosen)
        if (const auto numbered = NumberedPhotoOf(PhotoIndexKey(names[i].baseName))) {
            photos.push_back(*numbered);
            photos.back().file = i;
            photos.back().takenAt = TimeInName(names[i].baseName);
        }
    std::ranges::stable_sort(photos, {}, &NumberedPhoto::number);
    if (!photos.empty() && photos.back().number - photos.front().number > Half) {
        // The camera began again on the way.
        const auto before = std::ranges::upper_bound(photos, Half, {}, &NumberedPhoto::number);
        std::for_each(photos.begin(), before,
                      [](auto& photo) { photo.number += NumberedExposures::LastNumber; });
        std::rotate(photos.begin(), before, photos.end());
    }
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
/// time in their names does, several lenses' photos lie in one folder, and of two with one name one
/// must be a copy: a second flight's photos are renamed like copies when they come into the first
/// one's folder. `havePlaces`: strangers have been told by the places in the photos.
std::optional<bool> WereTakenAtOnce(const PhotoName& one, const PhotoName& other, bool havePlaces,
                                    const std::function<bool()>& isCopy)
{
    constexpr double Simultaneous = 3;
    const double apart = std::abs(TimeInName(one.baseName) - TimeInName(other.baseName));
    if (!std::isnan(apart))
        return apart <= Simultaneous;
    if (NameWithoutCopyMark(one.baseName) == NameWithoutCopyMark(other.baseName))
        return isCopy();
    if (one.folder != other.folder)
        return std::nullopt;
    return havePlaces || BeforeNumber(one.baseName) == BeforeNumber(other.baseName) || isCopy();
}

/// A copy in another folder belongs to the other lenses' photos by its original.
bool AreOfOneExposure(const std::vector<std::size_t>& photos, std::span<const PhotoName> names,
                      bool havePlaces, const IsCopy& isCopy)
{
    std::vector<std::size_t> groups = photos; // of those that are known to belong together
    for (std::size_t i = 0; i < photos.size(); ++i)
        for (std::size_t k = 0; k < i; ++k) {
            const auto atOnce =
                WereTakenAtOnce(names[photos[k]], names[photos[i]], havePlaces,
                                [&] { return !isCopy || isCopy(photos[k], photos[i]); });
            if (atOnce == false)
                return false;
            if (atOnce == true)
                std::ranges::replace(groups, std::size_t(groups[i]), std::size_t(groups[k]));
        }
    return std::ranges::count(groups, groups.front()) == std::ssize(groups);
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
                                     std::span<const PhotoName> names, std::string_view flightName,
                                     const ReadPhoto& read, const IsCopy& isCopy, bool areItsOwn)
{
    auto chosen = PhotosNamedAfter(flightName, names);
    if (chosen.empty())
        chosen = PhotosTakenDuring(exposures, TimeInName(flightName), names);
    PhotoPairs pairs{.isFlightNamed = !chosen.empty()};
    if (chosen.empty()) {
        chosen.resize(names.size());
        std::iota(chosen.begin(), chosen.end(), 0);
    }
    std::vector<NumberedPhoto> photos = Numbered(names, chosen);

    // Some are enough to tell photos from their neighbours. An odd step meets all that lie between.
    const auto readEach = [&](std::size_t step) {
        for (std::size_t i = 0; i < photos.size() && read; i += step) {
            photos[i].record = read(photos[i].file);
            if (std::isnan(photos[i].takenAt))
                photos[i].takenAt = photos[i].record.takenAt;
        }
    };
    readEach(photos.size() / 50 | 1);
    const NumberedExposures numbered(exposures);
    const auto shift = numbered.FindShift(photos, areItsOwn || pairs.isFlightNamed);
    if (!shift)
        return std::nullopt;

    // Another flight's photos may have the same numbers.
    const double clock = numbered.UsualClock(photos, *shift);
    const auto isOfAnotherPlace = [&](const NumberedPhoto& photo) {
        const DjiMrkExposure* exposure = numbered.Find(photo, *shift);
        return exposure && DistanceFromOwnPlace(exposure->latitude, exposure->longitude,
                                                photo.record) > MostDistanceFromOwnPlace;
    };
    const auto isOfAnotherTime = [&](const NumberedPhoto& photo) {
        return std::abs(ClockBy(photo, numbered.Find(photo, *shift)) - clock) > MostClockError;
    };
    if (std::ranges::any_of(photos, isOfAnotherPlace) ||
        std::ranges::any_of(photos, isOfAnotherTime))
        readEach(1);
    pairs.photos.resize(exposures.size());
    std::vector<std::size_t> doubtful; // exposures
    for (const NumberedPhoto& photo : photos) {
        const DjiMrkExposure* exposure = numbered.Find(photo, *shift);
        const bool isNear = exposure && !isOfAnotherPlace(photo),
                   isOwn = isNear && !isOfAnotherTime(photo);
        (isOwn ? pairs.photos[exposure - exposures.data()] : pairs.withoutExposure)
            .push_back(photo.file);
        if (isNear && !isOwn)
            doubtful.push_back(exposure - exposures.data());
    }
    if (std::ranges::any_of(doubtful, [&](std::size_t i) { return !pairs.photos[i].empty(); }))
        return std::nullopt; // either flight may have left more photos
    const bool havePlaces = std::ranges::any_of(
        photos, [](const NumberedPhoto& photo) { return std::isfinite(photo.record.latitude); });
    for (const auto& taken : pairs.photos)
        if (taken.size() > 1 && !AreOfOneExposure(taken, names, havePlaces, isCopy))
            return std::nullopt;
    return pairs;
}

} // namespace JqAlgorithm
