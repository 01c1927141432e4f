#pragma once

#include "drone/FlightTime.h"
#include "drone/NumberedPhoto.h"

#include <algorithm>
#include <array>
#include <span>
#include <vector>

namespace JqAlgorithm {

using PlaneOffset = std::complex<double>; ///< metres north and east

/// Where and when photos and exposures say that they were taken: places from a flight's first
/// exposure, times in seconds; not numbers where they aren't known.
class FlightMoments {
public:
    struct Photo {
        int number = 0, lens = 0;
        PlaneOffset place{NAN, NAN};
        double time = NAN;

        bool HasPlace() const { return std::isfinite(place.real()); }
        bool HasTime() const { return std::isfinite(time); }
    };
    struct Passage {
        PlaneOffset place, velocity; ///< of the drone; metres a second
        double varianceOfLate;       ///< of photos' places that aren't as late as the others
        bool isKnown = true;         ///< from the lines
    };
    struct Exposure {
        PlaneOffset place{NAN, NAN};
        double height = NAN; ///< the mean of some lines
        double time = NAN;
        PlaneOffset velocity;     ///< of the drone, metres a second
        double velocityError = 0; ///< of that and of how late a photo's place is, taken together
        const Exposure *before = nullptr, *behind = nullptr; ///< on the drone's way
        const JqDomain::DjiMrkExposure* line = nullptr;      ///< without it, all else is a guess
        double lostNext = 1; ///< so many times likelier than elsewhere, the next line is missing

        /// Where the drone was so many seconds before, or afterwards if they are negative.
        Passage Earlier(double seconds) const;
        /// Whether the drone stood there both times: a photo's position is the same by either.
        bool IsAt(const Exposure& other) const;

    private:
        Passage OnTheWayTo(const Exposure& next, double part) const;
    };

    /// The exposures must outlive this.
    FlightMoments(std::span<const JqDomain::DjiMrkExposure> exposures,
                  const std::vector<NumberedPhoto>& photos, OtherFlights otherFlights);

    /// That whose number is the photo's and so many more, or null.
    const Exposure* Find(const Photo& photo, int lead) const
    {
        const auto& taken = exposures[photo.lens];
        const int number = photo.number + lead;
        return number >= 0 && number < std::ssize(taken) && taken[number].line ? &taken[number]
                                                                               : nullptr;
    }

    bool AreItsOwn() const { return others.rivals.empty(); }
    bool IsDuringRival(double time) const
    {
        return std::ranges::any_of(others.rivals,
                                   [=](const FlightTime& rival) { return rival.Has(time); });
    }

    std::vector<Photo> photos;
    FlightTime flown;
    OtherFlights others;
    std::array<std::vector<Exposure>, 3> exposures;  ///< by lens and number
    int first = NumberedPhoto::LastNumber, last = 0; ///< numbers that have a line
    double usualSpeed = 0, usualStep = 0;            ///< of the drone, from exposure to exposure

private:
    void TakeLines(std::span<const JqDomain::DjiMrkExposure> lines);
    static void GuessLostLines(std::vector<Exposure>& ofLens);
    void FindVelocities();
    static void FindGaps(std::vector<Exposure>& ofLens);
    void TakePhotos(const std::vector<NumberedPhoto>& numbered);

    JqDomain::DjiGimbalAngles m_origin; // of all places
};

} // namespace JqAlgorithm
