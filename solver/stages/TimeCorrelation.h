#pragma once

#include "foundation/ResidualList.h"

// The errors of reflections and of the atmosphere repeat from epoch to epoch. These factors bring a
// covariance that took epochs for independent to the size of the true errors.

namespace mostrane {

/// For a solution with integers. White noise all but vanishes from the mean of a satellite's long
/// arc; what is left there reaches the position, however short the interval is. Whole arcs would
/// hide errors that change sign within them: begin a new stretch at half time.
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

    /// Later residuals go into means of their own.
    void BeginStretch();

    /// The variance of a satellite's mean as a multiple of what white noise gives it; at least 1.
    /// `parameters` counts those of the adjustment, which draw means to zero. Ends the last
    /// stretch.
    double VarianceFactor(int parameters);

private:
    struct Sums {
        double weights = 0;
        double residuals = 0;
    };
    std::array<Sums, MaxSatellite + 1> m_satellites{};
    double m_squares = 0;
    int m_count = 0;
    double m_meanSquares = 0; // of the stretches before, each with the weight of its mean
    int m_meanCount = 0;      // without one a system, since a system's means add up to zero
};

/// For a solution without integers, whose ambiguities swallow the means of the arcs: how much more
/// the residuals scatter than white noise when they are averaged over some minutes, at least 1.
double AveragedVarianceFactor(const ResidualList& residuals);

} // namespace mostrane
