#pragma once

#include "gnss/observations/RawFrames.h"
#include "rinex/NavigationDecoder.h"

namespace Gorvath {

/// The broadcast record in an ephemeris message of a GNS or HCN file, as RINEX would have it.
/// Nothing for another message, and for a damaged or empty one.
std::optional<NavigationRecord> DecodeReceiverOrbit(const JqIO::Gnss::RawFrame& frame);

/// All of a file, without the repeats. `tick` gets the percentage, and may throw.
std::vector<NavigationRecord> ReadReceiverOrbits(const std::string& path,
                                                 const std::function<void(int)>& tick);

} // namespace Gorvath
