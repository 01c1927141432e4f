#pragma once

#include <optional>

namespace JqAlgorithm {

/// Metres; older datums and projection heights move points by less. A site's own frame can have any
/// easting, so that a wider one would take some for the next zone's.
inline constexpr double SameEasting = 2000;

/// The central meridian, in whole zones of 3°, of the plane on which a place has this easting, with
/// or without a zone number: its own zone's, or the next one's, to which a job at the edge of a
/// zone often keeps. None for a site's own frame.
std::optional<double> MeridianOfEasting(double latitude, double longitude, double easting,
                                        double tolerance = SameEasting);

/// The same for known coordinates beside a meridian that is set: that one comes first, since many
/// cities have their own.
std::optional<double> MeridianOfKnownEasting(double latitude, double longitude, double easting,
                                             double centralMeridian);

} // namespace JqAlgorithm
