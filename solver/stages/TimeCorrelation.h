#pragma once

#include "foundation/ResidualList.h"

// The errors of reflections and of the atmosphere repeat from epoch to epoch. These factors bring a
// covariance that took epochs for independent to the size of the true errors.

namespace mostrane {

/// For a solution with integers. White noise all but vanishes from the mean of a satellite's long
/// arc; what is left there reaches the position, however short the interval is.
class ArcMeans {
public:
    /// A residual against the mean of its system, with the inverse of its variance.
    void Add(int sat, double weight, double residual)
    {
        Sums& sums = m_satellites[sat];
        sums.weights += weight;
        sums.residuals += weight * residual;
        m_squares += weight * residual * residual;
        ++m_count;
    }

    /// The variance of a satellite's mean as a multiple of what white noise gives it; at least 1.
    /// `parameters` counts those of the adjustment, which draw means to zero.
    double VarianceFactor(int parameters) const;

private:
    struct Sums {
        double weights = 0;
        double residuals = 0;
    };
    std::array<Sums, MaxSatellite + 1> m_satellites{};
    double m_squares = 0;
    int m_count = 0;
};

/// For a solution without integers, whose ambiguities swallow the means of the arcs: how much more
/// the residuals scatter than white noise when they are averaged over some minutes, at least 1.
double AveragedVarianceFactor(const ResidualList& residuals);

} // namespace mostrane
