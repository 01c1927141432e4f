#pragma once

#include "drone/DjiFlightRecords.h"

#include <cmath>
#include <optional>
#include <span>
#include <vector>

namespace JqAlgorithm {

/// A photo with a number, and what its name and its head say of it.
struct NumberedPhoto {
    int number = 0;
    int lens = 0;         ///< those with MRK lines of their own are numbered apart
    std::size_t file = 0; ///< in the caller's list
    double takenAt = NAN; ///< on the drone's clock, whole seconds
    JqDomain::DjiGimbalAngles record{};
};

/// The exposures of a flight by number. Its photos have the same numbers but for one shift, for a
/// camera may go on counting from the flight before.
class NumberedExposures {
public:
    static constexpr int LastNumber = 9999; ///< of a camera
    using Photos = std::vector<NumberedPhoto>;

    /// The exposures must outlive this.
    explicit NumberedExposures(std::span<const JqDomain::DjiMrkExposure> exposures);

    /// The photo's exposure, or null.
    const JqDomain::DjiMrkExposure* Find(const NumberedPhoto& photo, int shift) const;

    /// The shifts that fit photos in the order of their numbers, where 10000 follows on 9999.
    /// Places tell first, then times. Several are left when neither does, and when a shot was lost.
    std::vector<int> FindShifts(const Photos& photos) const;
    /// For photos among which no other flight's may be.
    void NarrowByNumbers(std::vector<int>& shifts, const Photos& photos) const;

private:
    /// How much the photos' own places vary about their exposures, in square metres. What all are
    /// off doesn't count. Infinite for a few photos.
    double Scatter(const Photos& photos, int shift) const;
    /// What `ClockBy` gives, where it is a number.
    std::vector<double> KnownClocks(const Photos& photos, int shift) const;
    void NarrowByPlaces(std::vector<int>& shifts, const Photos& photos) const;
    void NarrowByTimes(std::vector<int>& shifts, const Photos& photos) const;

    std::vector<const JqDomain::DjiMrkExposure*> m_slots; // by lens and number
    int m_last = 0;                                       // number
};

/// Reads "7" or "23_LV". Nothing when a camera can't give such a number.
std::optional<NumberedPhoto> NumberedPhotoOf(const std::string& key);

/// By how many seconds the drone's clock was ahead of GPS if the photo is this exposure's; not a
/// number when either time isn't known.
double ClockBy(const NumberedPhoto& photo, const JqDomain::DjiMrkExposure* exposure);
/// Within a flight; beyond that a photo is another's.
inline constexpr double MostClockError = 60;

/// Roughly, in metres, from where the photo says that it was taken; not a number when either place
/// isn't known.
double DistanceFromOwnPlace(double latitude, double longitude,
                            const JqDomain::DjiGimbalAngles& photo);
double DistanceFromOwnPlace(const NumberedPhoto& photo, const JqDomain::DjiMrkExposure* exposure);
/// Single-point positions of a fast drone included.
inline constexpr double MostDistanceFromOwnPlace = 50;

} // namespace JqAlgorithm
