#pragma once

#include "drone/PlaceErrors.h"

namespace JqAlgorithm {

/// How likely a photo says what it says of its place and time, as against an exact one.
class PhotoLikelihoods {
public:
    using Photo = FlightMoments::Photo;

    /// `areItsOwn`: no other flight's photos are among them. The moments must outlive this.
    PhotoLikelihoods(const FlightMoments& moments, const ClockErrors& clock,
                     const PlaceErrors& places, bool areItsOwn);

    /// That of a photo without an exposure, or of another flight's.
    double OfStranger(const Photo& photo) const;
    /// That of a photo whose exposure's number is higher by `lowest` and more: in all, and for the
    /// case that it was taken then.
    void Get(const Photo& photo, int lowest, std::span<double> all, std::span<double> own) const;

private:
    struct Expected {
        PlaneOffset place;
        double time;
        double velocityError;
        bool hasLine;
    };
    double OfExposure(const Photo& photo, const Expected& expected) const;
    double OfTime(double late) const;

    const FlightMoments& m_moments;
    const ClockErrors m_clock;
    const PlaceErrors m_places;
    const bool m_areItsOwn;
    std::array<std::vector<Expected>, 3> m_expected; // by lens and number
    double m_begin = INFINITY, m_end = -INFINITY;    // of the flight, on the drone's clock
    double m_elsewhere;                              // place of a photo without an exposure
};

} // namespace JqAlgorithm
