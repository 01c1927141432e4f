#pragma once

#include "drone/FlightMoments.h"

namespace JqAlgorithm {

/// A photo and the exposure that it may have.
struct PhotoMatch {
    const FlightMoments::Photo* photo;
    const FlightMoments::Exposure* exposure;
};

/// By how much a flight's photos are off in time. They leave out the fractions of a second.
struct ClockErrors {
    double ahead = NAN;       ///< the drone's clock, of GPS; the middle, if a photo tells
    double blur = 0.1;        ///< seconds by which that varies: photos are saved more or less late
    double laterAhead = NAN;  ///< after the clock was set in flight
    bool isWorthless = false; ///< the times fit none: they may count the photos

    void Learn(const std::vector<PhotoMatch>& matches);
    /// How likely a photo is that is off by so many seconds, as against none.
    double Density(double off) const;
    /// What speaks against such errors, as a logarithm. `others`: the clock at other flights.
    double Cost(double others) const;

private:
    void LearnUsual(const std::vector<double>& sorted);
};

} // namespace JqAlgorithm
