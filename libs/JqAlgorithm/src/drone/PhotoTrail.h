#pragma once

#include "drone/PlaceErrors.h"

namespace JqAlgorithm {

/// A flight's photos along its exposures. Their numbers are the exposures' but for a lead, for a
/// camera may go on counting from the flight before, and a shot that left no photo moves the
/// numbers of all photos behind it.
struct PhotoTrail {
    std::vector<int> leads;  ///< by photo: its exposure's number is so much higher
    std::vector<bool> isOwn; ///< by photo: it was taken there, and has a line
    ClockErrors clock{};
    PlaceErrors places{};
    double cost = INFINITY; ///< how unlikely all photos are, as a logarithm

    PhotoTrail(std::size_t photos, int lead, double clockAhead = NAN)
        : leads(photos, lead), isOwn(photos, true), clock{.ahead = clockAhead}
    {
    }
    /// Takes the errors from the photos, of which about half should have their own exposures.
    void Learn(const FlightMoments& moments);
    /// Weighs all ways of the photos along the exposures by these errors, and takes for each photo
    /// the likeliest exposure. Gives up on what costs more than `most`: then the cost is infinite.
    void Follow(const FlightMoments& moments, double most = INFINITY);
    /// For each photo, how likely it was taken elsewhere than this other trail says, by the errors
    /// of this one.
    std::vector<double> DoubtsAbout(const PhotoTrail& other, const FlightMoments& moments) const;
};

} // namespace JqAlgorithm
