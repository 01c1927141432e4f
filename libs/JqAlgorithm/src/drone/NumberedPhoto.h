#pragma once

#include "drone/DjiFlightRecords.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <optional>
#include <vector>

namespace JqAlgorithm {

/// A photo with a number, and what its name and its head say of it.
struct NumberedPhoto {
    static constexpr int LastNumber = 9999; ///< of a camera

    int number = 0;
    int lens = 0;         ///< those with MRK lines of their own are numbered apart
    std::size_t file = 0; ///< in the caller's list
    double takenAt = NAN; ///< on the drone's clock, whole seconds
    JqDomain::DjiGimbalAngles record{};
};

/// Reads "7" or "23_LV". Nothing when a camera can't give such a number.
std::optional<NumberedPhoto> NumberedPhotoOf(const std::string& key);

/// Whether photos' times tell anything: a clock may stand still.
template <class Photo>
bool HaveClock(const std::vector<Photo>& photos)
{
    return std::ranges::adjacent_find(photos, [](const Photo& one, const Photo& next) {
               return std::abs(next.takenAt - one.takenAt) > 0;
           }) != photos.end();
}

/// Roughly, in metres north and east, from where the photo says that it was taken; not numbers when
/// either place isn't known.
std::complex<double> OffsetFromOwnPlace(double latitude, double longitude,
                                        const JqDomain::DjiGimbalAngles& photo);
double DistanceFromOwnPlace(double latitude, double longitude,
                            const JqDomain::DjiGimbalAngles& photo);
/// Single-point positions of a fast drone included.
inline constexpr double MostDistanceFromOwnPlace = 50;

} // namespace JqAlgorithm
