#pragma once

#include "drone/PhotoShift.h"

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

/// What the photo with this index says itself.
using ReadPhoto = std::function<JqDomain::DjiGimbalAngles(std::size_t photo)>;
/// Whether two photos are one picture.
using IsCopy = std::function<bool(std::size_t one, std::size_t other)>;

/// Finds the photos of a flight's exposures. Their numbers differ by one shift, which the places of
/// some photos, their times or the numbers tell, so a missing photo or MRK line never shifts the
/// others. Gives nothing when a photo can't be told from its neighbour, or from another flight's.
/// The flight's name is that of its MRK file, without the suffix. `areItsOwn`: no other flight
/// still seeks its photos among these.
std::optional<PhotoPairs> PairPhotos(std::span<const JqDomain::DjiMrkExposure> exposures,
                                     std::span<const PhotoName> photos,
                                     std::string_view flightName = {}, const ReadPhoto& read = {},
                                     const IsCopy& isCopy = {}, bool areItsOwn = true);

} // namespace JqAlgorithm
