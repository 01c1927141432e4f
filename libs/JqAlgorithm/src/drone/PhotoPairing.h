#pragma once

#include "drone/FlightTime.h"
#include "drone/NumberedPhoto.h"

#include <functional>
#include <optional>
#include <span>
#include <string_view>

namespace JqAlgorithm {

/// What a photo's name, without its suffix, says about its exposure: the last number that stands
/// between underscores ("DJI_20240501101010_0007_V" gives "7"), or a number with its lens
/// ("DJI_0023_lv" gives "23_LV"). Empty for a name without a number.
std::string PhotoIndexKey(std::string_view baseName);

/// "DJI_0007" for "DJI_0007 - 副本" and "DJI_0007 (2)".
std::string_view NameWithoutCopyMark(std::string_view baseName);

struct PhotoFile {
    std::string baseName; ///< empty for one that isn't to be paired
    std::string folder;
    JqDomain::DjiGimbalAngles record{}; ///< what the photo says itself
};

/// For each exposure its photos, of which several lenses and copies make more than one.
struct PhotoPairs {
    std::vector<std::vector<std::size_t>> photos;
    std::vector<std::size_t> withoutExposure; ///< numbered photos of this flight
    std::vector<std::size_t> unclear;         ///< that may be either of two exposures'
    bool isFlightNamed = false;               ///< the photos' names tell that they are its own
    double clock = NAN;                       ///< by how much the drone's was ahead of GPS
};

/// Whether two photos are one picture.
using IsCopy = std::function<bool(std::size_t one, std::size_t other)>;

/// Finds the photos of a flight's exposures by their places, times and numbers, so that a missing
/// photo or MRK line never shifts the others. Gives nothing when no photo can be told from its
/// neighbours, or when some can't be told from another flight's.
/// The flight's name is that of its MRK file, without the suffix.
std::optional<PhotoPairs> PairPhotos(std::span<const JqDomain::DjiMrkExposure> exposures,
                                     std::span<const PhotoFile> photos,
                                     std::string_view flightName = {}, const IsCopy& isCopy = {},
                                     const OtherFlights& others = {});

} // namespace JqAlgorithm
