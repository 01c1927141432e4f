#include "drone/PhotoPairing.h"

#include "gnss/GpsTime.h"
#include "text/TextColumns.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <ranges>
#include <unordered_map>

namespace JqAlgorithm {
namespace {

using JqShared::AsciiUpper;
using JqShared::FieldAs;
using Keys = std::span<const std::string>;

bool IsDigits(std::string_view text)
{
    return !text.empty() && text.find_first_not_of("0123456789") == text.npos;
}

bool HasLens(const std::string& key)
{
    return key.ends_with("_LV") || key.ends_with("_RV");
}

std::string_view BeforeUnderscore(std::string_view text)
{
    return text.substr(0, text.find('_'));
}

std::optional<int> NumberOf(const std::string& key)
{
    return FieldAs<int>(BeforeUnderscore(key));
}

/// The drone's local time that a photo or an MRK file carries in its name, such as 202405011030 or
/// 20240501103001, in seconds.
std::optional<double> TimeInName(std::string_view baseName)
{
    for (std::size_t start = 0; start <= baseName.size();) {
        const auto word = BeforeUnderscore(baseName.substr(start));
        start += word.size() + 1;
        if (!IsDigits(word) || (word.size() != 12 && word.size() != 14))
            continue;
        const auto part = [&](std::size_t from, std::size_t count) {
            return from < word.size() ? *FieldAs<int>(word.substr(from, count)) : 0;
        };
        if (const auto minute = JqDomain::Gnss::CalendarToSeconds(
                part(0, 4), part(4, 2), part(6, 2), part(8, 2), part(10, 2)))
            return *minute + part(12, 2);
    }
    return std::nullopt;
}

struct Photo {
    std::string key;
    std::string_view folder;
    std::optional<double> takenAt;
};

/// The photos of one key: one exposure through several lenses, or copied.
struct Shot {
    std::string key;
    std::vector<std::size_t> photos;
};

/// By their numbers. Pictures without one, such as an overview, belong to no exposure.
std::vector<Shot> ShotsOf(std::span<const Photo> photos, std::span<const std::size_t> chosen)
{
    std::map<std::pair<int, std::string>, Shot> shots;
    for (const std::size_t i : chosen)
        if (const auto number = NumberOf(photos[i].key)) {
            Shot& shot = shots[{*number, photos[i].key}];
            shot.key = photos[i].key;
            shot.photos.push_back(i);
        }
    std::vector<Shot> sorted;
    for (auto& [key, shot] : shots)
        sorted.push_back(std::move(shot));
    return sorted;
}

/// Those whose names begin as the MRK file's does: "100_0002_0001" with "100_0002_Timestamp".
std::vector<std::size_t> PhotosNamedAfter(std::string_view flightName,
                                          std::span<const PhotoName> names)
{
    const auto stem = flightName.substr(0, flightName.rfind('_') + 1);
    std::vector<std::size_t> found;
    for (std::size_t i = 0; i < names.size() && !stem.empty(); ++i)
        if (names[i].baseName.starts_with(stem))
            found.push_back(i);
    return found;
}

std::vector<std::size_t> PhotosTakenDuring(std::span<const JqDomain::DjiMrkExposure> exposures,
                                           double flightTime, std::span<const Photo> photos)
{
    // The names tell the drone's local time; the MRK file's own shows how far that is from GPS.
    constexpr double TimeZoneStep = 1800, Tolerance = 30;
    const auto times =
        exposures | std::views::transform([](const auto& exposure) {
            return JqDomain::Gnss::GpsWeekToGpsSeconds(exposure.week, exposure.secondsOfWeek);
        });
    const auto [first, last] = std::ranges::minmax(times);
    const double zone = std::round((flightTime - first) / TimeZoneStep) * TimeZoneStep;
    std::vector<std::size_t> during;
    for (std::size_t i = 0; i < photos.size(); ++i)
        if (const auto time = photos[i].takenAt;
            time && *time >= first + zone - Tolerance && *time <= last + zone + Tolerance)
            during.push_back(i);
    return during;
}

/// Two photos with one number are of one exposure when they were taken at once, or, without a time
/// in their names, lie in one folder.
bool MixesFlights(const std::vector<Shot>& shots, std::span<const Photo> photos)
{
    constexpr double Simultaneous = 3;
    return std::ranges::any_of(shots, [&](const Shot& shot) {
        const Photo& first = photos[shot.photos.front()];
        return std::ranges::any_of(shot.photos, [&](std::size_t i) {
            const Photo& other = photos[i];
            return first.takenAt && other.takenAt
                       ? std::abs(*first.takenAt - *other.takenAt) > Simultaneous
                       : first.folder != other.folder;
        });
    });
}

using ShotPairs = std::vector<const Shot*>;

std::optional<ShotPairs> PairInOrder(Keys serials, const std::vector<Shot>& shots)
{
    if (serials.size() != shots.size())
        return std::nullopt;
    const auto offsetAt = [&](std::size_t i) {
        return *NumberOf(shots[i].key) - NumberOf(serials[i]).value_or(int(i + 1));
    };
    ShotPairs pairs;
    for (std::size_t i = 0; i < shots.size(); ++i) {
        if (offsetAt(i) != offsetAt(0))
            return std::nullopt;
        pairs.push_back(&shots[i]);
    }
    return pairs;
}

/// A shot serves one exposure only.
ShotPairs PairByKey(Keys serials, const std::vector<Shot>& shots)
{
    std::unordered_map<std::string_view, const Shot*> unused;
    for (const Shot& shot : shots)
        unused.emplace(shot.key, &shot);
    ShotPairs pairs(serials.size());
    for (std::size_t i = 0; i < serials.size(); ++i)
        if (const auto shot = unused.extract(serials[i]))
            pairs[i] = shot.mapped();
    return pairs;
}

std::optional<ShotPairs> PairShots(Keys serials, const std::vector<Shot>& shots)
{
    const auto hasLens = [](const auto& text) { return HasLens(text); };
    if ((!shots.empty() && std::ranges::all_of(shots, hasLens, &Shot::key)) ||
        std::ranges::all_of(serials, hasLens))
        return PairByKey(serials, shots);

    std::vector<int> records;
    for (const std::string& serial : serials)
        if (const auto number = NumberOf(serial))
            records.push_back(*number);
    if (records.empty() || shots.empty())
        return PairInOrder(serials, shots);
    const auto [least, most] = std::ranges::minmax(records);
    const int first = *NumberOf(shots.front().key), last = *NumberOf(shots.back().key);
    if (last < least || first > most)
        return PairInOrder(serials, shots);
    if ((least <= first && last <= most) || (first <= least && most <= last))
        return PairByKey(serials, shots);
    // A shift by one may also be a photo lost at one end and a line at the other.
    return std::abs(first - least) > 1 ? PairInOrder(serials, shots) : std::nullopt;
}

} // namespace

std::string PhotoIndexKey(std::string_view baseName)
{
    const std::string name = AsciiUpper(baseName);
    std::string key;
    bool followsNumber = false;
    for (std::size_t start = 0; start <= name.size();) {
        const auto whole = BeforeUnderscore(std::string_view(name).substr(start));
        const auto word = whole.substr(0, whole.find_first_of(" (")); // a copy: "0007 - 副本"
        if (followsNumber && (word == "LV" || word == "RV"))
            return key.append("_").append(word);
        followsNumber = IsDigits(word);
        if (followsNumber)
            key = std::to_string(FieldAs<int>(word).value_or(0));
        start += whole.size() + 1;
    }
    return key;
}

std::string ExposureIndexKey(std::string_view serial)
{
    std::string key = AsciiUpper(serial);
    if (const auto number = NumberOf(key))
        return std::to_string(*number) + key.substr(BeforeUnderscore(key).size());
    return key;
}

std::optional<PhotoPairs> PairPhotos(std::span<const JqDomain::DjiMrkExposure> exposures,
                                     std::span<const PhotoName> names, std::string_view flightName)
{
    std::vector<std::string> serials;
    for (const auto& exposure : exposures)
        serials.push_back(ExposureIndexKey(exposure.serial));
    std::vector<Photo> photos;
    for (const auto& [baseName, folder] : names)
        photos.push_back({PhotoIndexKey(baseName), folder, TimeInName(baseName)});

    auto chosen = PhotosNamedAfter(flightName, names);
    if (const auto time = TimeInName(flightName); chosen.empty() && time && !exposures.empty())
        chosen = PhotosTakenDuring(exposures, *time, photos);
    const bool isFlightNamed = !chosen.empty();
    if (!isFlightNamed) {
        chosen.resize(photos.size());
        std::iota(chosen.begin(), chosen.end(), 0);
    }
    const auto shots = ShotsOf(photos, chosen);
    if (MixesFlights(shots, photos))
        return std::nullopt;
    const auto pairs = PairShots(serials, shots);
    if (!pairs)
        return std::nullopt;

    PhotoPairs result{.isFlightNamed = isFlightNamed};
    for (const Shot* shot : *pairs)
        result.photos.push_back(shot ? shot->photos : std::vector<std::size_t>());
    for (const Shot& shot : shots)
        if (std::ranges::find(*pairs, &shot) == pairs->end())
            result.withoutExposure.insert(result.withoutExposure.end(), shot.photos.begin(),
                                          shot.photos.end());
    return result;
}

} // namespace JqAlgorithm
