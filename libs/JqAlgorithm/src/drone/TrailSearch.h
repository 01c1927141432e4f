#pragma once

#include "drone/FlightTime.h"
#include "drone/NumberedPhoto.h"

#include <span>
#include <vector>

namespace JqAlgorithm {

/// Each photo's exposure.
struct PhotoExposures {
    struct Photo {
        const JqDomain::DjiMrkExposure* exposure = nullptr; ///< or null: it has no line
        bool isClear = false;                               ///< nothing else is nearly as likely
    };
    std::vector<Photo> photos;
    double clock = NAN; ///< by how much the drone's was ahead of GPS
};

/// Finds the likeliest way along the exposures of photos in the order of their numbers, where 10000
/// follows on 9999. Place, time and number each count by their precision, which the photos
/// themselves tell.
PhotoExposures FindExposures(std::span<const JqDomain::DjiMrkExposure> exposures,
                             const std::vector<NumberedPhoto>& photos, OtherFlights others);

} // namespace JqAlgorithm
