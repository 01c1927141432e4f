#pragma once

#include "rinex/ObservationEpoch.h"

#include <bitset>
#include <map>
#include <span>

namespace Gorvath {

/// By band number.
using Bands = std::bitset<BandCount + 1>;

/// RTKLIB solves at the rover's epochs and interpolates the base's phases between its own.
enum class Role { Rover, Base };

/// Finds where a receiver's phases may have jumped by whole cycles. RTKLIB compares only the bands
/// that it solves with, so it relies on being told.
class SlipMarker {
public:
    explicit SlipMarker(Role role) : m_role(role) {}

    /// Epochs come in time order, with all their satellites. After a pause any phase may have
    /// slipped.
    void BeginEpoch(bool afterPause);

    struct Marks {
        /// Can't be taken as the continuation of the epoch before.
        Bands flagged;
        /// Of a base, where the phase slipped: a value between the epochs on either side of a slip
        /// is neither's, so the phase must be missing once.
        Bands leftOut;
    };
    /// Takes one signal a band.
    Marks Check(std::span<const Measurement> satellite);

private:
    struct Track {
        std::size_t epochNumber = 0;
        std::array<double, BandCount + 1> phases{}; // metres
    };
    Role m_role;
    std::map<Satellite, Track> m_tracks;
    std::size_t m_epochNumber = 1;
    bool m_afterPause = false;
};

} // namespace Gorvath
