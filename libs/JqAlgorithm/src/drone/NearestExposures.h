#pragma once

#include "drone/FlightMoments.h"

namespace JqAlgorithm {

/// Finds quickly where a photo lies nearest to.
class NearestExposures {
public:
    /// The moments must outlive this.
    explicit NearestExposures(const FlightMoments& moments);

    /// Of the photo's lens, with a line; null when a place isn't known.
    const FlightMoments::Exposure* Find(const FlightMoments::Photo& photo) const;

private:
    using Exposures = std::vector<const FlightMoments::Exposure*>;
    std::array<Exposures, 3> m_byLens; // from south to north
};

} // namespace JqAlgorithm
