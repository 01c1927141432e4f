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

struct PhotoName {
    std::string baseName;
    std::string folder;
};

/// For each exposure its photos, of which several lenses and copies make more than one.
struct PhotoPairs {
    std::vector<std::vector<std::size_t>> photos;
    std::vector<std::size_t> withoutExposure; ///< numbered photos of this flight
    bool isFlightNamed = false;               ///< the photos' names tell that they are its own
};

/// Finds the photos of a flight's exposures, so that a missing photo or MRK line never shifts the
/// others, and no photo of another flight in the same folders is taken. Equal numbers pair. Where
/// the photos' numbers lie wholly beyond the serials, as when a camera counts on, they pair in
/// order. Gives nothing when a photo can't be told from its neighbour, or from another flight's.
/// The flight's name is that of its MRK file, without the suffix.
std::optional<PhotoPairs> PairPhotos(std::span<const JqDomain::DjiMrkExposure> exposures,
                                     std::span<const PhotoName> photos,
                                     std::string_view flightName = {});

} // namespace JqAlgorithm
