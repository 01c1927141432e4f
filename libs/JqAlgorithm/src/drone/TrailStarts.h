#pragma once

#include "drone/PhotoTrail.h"

namespace JqAlgorithm {

/// Rough trails to begin a search with: those on which most photos lie near their exposures, those
/// on which most agree about the drone's clock, and those that begin or end with the exposures.
std::vector<PhotoTrail> RoughTrails(const FlightMoments& moments);

} // namespace JqAlgorithm
