#pragma once

#include "drone/DjiFlightRecords.h"

#include <optional>
#include <span>
#include <string_view>

namespace JqAlgorithm {

/// What a photo's name, without its suffix, says about its exposure: the last number that stands
/// between underscores ("DJI_20240501101010_0007_V" gives "7"), or a number with its lens
/// ("DJI_0023_lv" gives "23_LV"). Empty for a name without a number.
std::string PhotoIndexKey(std::string_view baseName);

/// The same key from the serial of an MRK line: "0023_lv" gives "23_LV".
std::string ExposureIndexKey(std::string_view serial);

/// For each exposure the index of its photo, if it has one.
using PhotoPairs = std::vector<std::optional<std::size_t>>;

/// Finds the photos of a flight's exposures, so that a missing photo or MRK line never shifts the
/// others. Photos whose numbers all differ from the serials by one amount pair in order; otherwise
/// equal keys pair, and of several photos with one key the first is taken. Gives nothing when the
/// numbers are both offset and incomplete, because no photo can then be told from its neighbour.
std::optional<PhotoPairs> PairPhotos(std::span<const JqDomain::DjiMrkExposure> exposures,
                                     std::span<const std::string> photoKeys);

} // namespace JqAlgorithm
