#include "drone/PhotoPairing.h"

#include "text/TextColumns.h"

#include <algorithm>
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

struct Numbered {
    std::int64_t number = 0;
    std::size_t index = 0;
    auto operator<=>(const Numbered&) const = default;
};

/// Ascending. Pictures without a number, such as an overview, belong to no exposure.
std::vector<Numbered> SortedNumbers(Keys keys)
{
    std::vector<Numbered> numbers;
    for (std::size_t i = 0; i < keys.size(); ++i)
        if (const auto number = NumberOf(keys[i]))
            numbers.push_back({*number, i});
    std::ranges::sort(numbers);
    return numbers;
}

std::optional<PhotoPairs> PairInOrder(Keys serials, const std::vector<Numbered>& photos)
{
    if (serials.size() != photos.size())
        return std::nullopt;
    const auto offsetAt = [&](std::size_t i) {
        return photos[i].number - NumberOf(serials[i]).value_or(int(i + 1));
    };
    PhotoPairs pairs;
    for (std::size_t i = 0; i < photos.size(); ++i) {
        if (offsetAt(i) != offsetAt(0))
            return std::nullopt;
        pairs.push_back(photos[i].index);
    }
    return pairs;
}

bool LiesInside(const std::vector<Numbered>& inner, const std::vector<Numbered>& outer)
{
    return !inner.empty() && !outer.empty() && outer.front().number <= inner.front().number &&
           inner.back().number <= outer.back().number;
}

/// A photo serves one exposure only.
PhotoPairs PairByKey(Keys serials, Keys photoKeys)
{
    std::unordered_map<std::string_view, std::size_t> unused;
    for (std::size_t i = 0; i < photoKeys.size(); ++i)
        unused.try_emplace(photoKeys[i], i);
    PhotoPairs pairs(serials.size());
    for (std::size_t i = 0; i < serials.size(); ++i)
        if (const auto photo = unused.extract(serials[i]))
            pairs[i] = photo.mapped();
    return pairs;
}

} // namespace

std::string PhotoIndexKey(std::string_view baseName)
{
    const std::string name = AsciiUpper(baseName);
    std::string key;
    bool followsNumber = false;
    for (std::size_t start = 0; start <= name.size();) {
        const auto word = BeforeUnderscore(std::string_view(name).substr(start));
        if (followsNumber && (word == "LV" || word == "RV"))
            return key.append("_").append(word);
        followsNumber = IsDigits(word);
        if (followsNumber)
            key = std::to_string(FieldAs<int>(word).value_or(0));
        start += word.size() + 1;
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
                                     Keys photoKeys)
{
    std::vector<std::string> serials;
    for (const auto& exposure : exposures)
        serials.push_back(ExposureIndexKey(exposure.serial));
    if (std::ranges::all_of(photoKeys, HasLens) || std::ranges::all_of(serials, HasLens))
        return PairByKey(serials, photoKeys);

    const auto photos = SortedNumbers(photoKeys);
    if (auto pairs = PairInOrder(serials, photos))
        return pairs;
    const auto records = SortedNumbers(serials);
    if (LiesInside(photos, records) || LiesInside(records, photos))
        return PairByKey(serials, photoKeys);
    return std::nullopt;
}

} // namespace JqAlgorithm
