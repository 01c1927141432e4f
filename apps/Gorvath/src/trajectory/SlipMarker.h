#pragma once

#include "rinex/ObservationEpoch.h"

#include <bitset>
#include <map>
#include <span>

namespace Gorvath {

/// By band number.
using Bands = std::bitset<BandCount + 1>;

/// Finds where a receiver's phases may have jumped by whole cycles. RTKLIB compares only the bands
/// that it solves with, so it relies on being told.
class SlipMarker {
public:
    /// The bands whose phase can't be taken as the continuation of the epoch before. All satellites
    /// of the file's epochs pass in time order, one signal a band.
    Bands Check(std::size_t epochNumber, std::span<const Measurement> satellite);

private:
    struct Track {
        std::size_t epochNumber = 0;
        std::array<double, BandCount + 1> phases{}; // metres
    };
    std::map<Satellite, Track> m_tracks;
};

} // namespace Gorvath
