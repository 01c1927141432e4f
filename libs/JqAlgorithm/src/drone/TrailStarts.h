#pragma once

#include "drone/PhotoTrail.h"

namespace JqAlgorithm {

/// Rough trails to begin a search with: that of the exposures nearest to the photos, those on which
/// most photos lie near their exposures, or agree about the drone's clock, and those that begin or
/// end with the exposures.
std::vector<PhotoTrail> RoughTrails(const FlightMoments& moments);

} // namespace JqAlgorithm
