#pragma once

#include "gnss/GnssValues.h"

#include <algorithm>
#include <cmath>

/// A site is an ObservationFile or an ObservationOccupation: both have these fields.
namespace JqIO::Gnss {

/// Receivers without a fix write zeros, so only a point well away from the earth's centre counts.
void SetApproximatePosition(auto& site, const JqDomain::Gnss::Triple& position)
{
    site.position = position;
    site.hasPosition = std::hypot(position[0], position[1], position[2]) > 1e6;
}

/// Epochs may come in any order.
void ExtendPeriod(auto& site, double timeGps)
{
    site.startGps = site.startGps == 0 ? timeGps : std::min(site.startGps, timeGps);
    site.endGps = std::max(site.endGps, timeGps);
}

} // namespace JqIO::Gnss
