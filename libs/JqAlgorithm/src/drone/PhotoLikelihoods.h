#pragma once

#include "drone/PlaceErrors.h"

namespace JqAlgorithm {

/// How likely a photo says what it says of its place and time, as against an exact one.
class PhotoLikelihoods {
public:
    using Photo = FlightMoments::Photo;

    /// The moments must outlive this.
    PhotoLikelihoods(const FlightMoments& moments, const ClockErrors& clock,
                     const PlaceErrors& places);

    /// That of another flight's photo; without other flights, of one that the numbers place before
    /// or behind this one.
    double OfStranger(const Photo& photo) const;
    struct OfLead {
        PlaneOffset drift; ///< by which the last photos were off
        double told = 0;   ///< how likely this one tells it, too
        double taken = 0;  ///< how likely the photo is if it was taken there
        double own = 0;    ///< and if that has a line
        double beside = 0; ///< if it was taken near it, and has no line
    };
    /// The first lead is `lowest`. Takes the photo into what is known of the drifts.
    void Weigh(const Photo& photo, int lowest, const DriftFilter& filter,
               std::span<OfLead> leads) const;

private:
    struct Expected {
        FlightMoments::Passage drone;
        double time;
        bool hasLine;
    };
    double OfExposure(const Photo& photo, const Expected& expected, const DriftFilter& filter,
                      OfLead& lead) const;
    double OfTime(double late) const;
    double OfLost(const Photo& photo) const;
    double OfLostBeside(const Photo& photo, const Expected& expected) const;

    const FlightMoments& m_moments;
    const ClockErrors m_clock;
    const PlaceErrors m_places;
    const double m_reach; // metres from an exposure, for a photo that was taken beside it
    std::array<std::vector<Expected>, 3> m_expected; // by lens and number
};

} // namespace JqAlgorithm
