#pragma once

#include <optional>

namespace JqAlgorithm {

/// The central meridian, in whole zones of 3°, of the plane on which a place has this easting, with
/// or without a zone number: its own zone's, or the next one's, to which a job at the edge of a
/// zone often keeps. None for a site's own frame.
std::optional<double> MeridianOfEasting(double latitude, double longitude, double easting);

/// Whether a place has this easting, with or without a zone number, on the plane of any meridian.
bool HasEasting(double latitude, double longitude, double centralMeridian, double easting);

} // namespace JqAlgorithm
