#pragma once

#include <optional>

namespace JqDomain {

enum class SourcePlane {
    OfSet,    ///< the T47 set's own, with its projection height, false easting and zone number
    Ordinary, ///< CGCS2000 at height 0, false easting 500000, without a zone number
};

/// What the user says of the data that a converter gets: no file tells it for certain.
struct SourceCoordinates {
    double centralMeridian = 0; ///< 0: not given
    /// Only needed where the meridians are equal and the set's plane is another than the ordinary.
    std::optional<SourcePlane> plane{};
    bool isConfirmed = false; ///< although the data declare another system
};

} // namespace JqDomain
