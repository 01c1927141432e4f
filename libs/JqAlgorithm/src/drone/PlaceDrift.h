#pragma once

#include "drone/FlightMoments.h"

namespace JqAlgorithm {

constexpr double LeastSpread = 0.04; ///< metres; no places are taken for more exact

/// Errors that drift: what the last photos were off by, the next one is most likely off by, too.
struct PlaceDrift {
    double share = 0;  ///< that part of the errors' variance
    double memory = 1; ///< how much of it lasts to the next photo

    struct Error {
        PlaneOffset place;
        double varianceOfLate; ///< that it has besides if the place isn't as late as usual
    };
    /// The likeliest one of errors in the order of their photos.
    static PlaceDrift Of(const std::vector<Error>& errors, double variance);
    /// How unlikely these are, as a logarithm.
    double CostOf(const std::vector<Error>& errors, double variance) const;
};

/// What is known of the drift from photo to photo.
class DriftFilter {
public:
    DriftFilter(const PlaceDrift& drift, double variance)
        : m_memory(drift.memory), m_drifting(drift.share * variance),
          m_own(std::max((1 - drift.share) * variance, LeastSpread * LeastSpread)),
          m_unknown(m_drifting)
    {
    }
    bool IsNone() const { return m_drifting == 0; }
    double Memory() const { return m_memory; }
    /// Of the next photo's error about what is known.
    double Variance() const { return m_unknown + m_own; }
    /// How much of the next photo's surprise is drift.
    double Gain() const { return m_unknown / (m_unknown + m_own); }
    /// `told`: how likely that photo told something.
    void GoOn(double told)
    {
        m_unknown *= 1 - told * Gain();
        m_unknown = m_memory * m_memory * m_unknown + (1 - m_memory * m_memory) * m_drifting;
    }

private:
    double m_memory, m_drifting, m_own, m_unknown;
};

} // namespace JqAlgorithm
