#pragma once

#include "foundation/BroadcastOrbits.h"

// The doors to the process-wide ephemerides. They hold no data and any thread may use them. Times
// are GPS time; a broadcast record serves for four hours on either side of its reference time.

namespace mostrane {

template <SatelliteSystem System>
struct KeplerEphemeris {
    /// A PRN out of range is ignored.
    static void AddRecord(const KeplerNav& record);
    static std::optional<SatelliteState> SatPosClock(const Epoch& time, int prn)
    {
        return SatPosClock(time, prn, time);
    }
    /// By the record that serves at another time.
    static std::optional<SatelliteState> SatPosClock(const Epoch& time, int prn,
                                                     const Epoch& recordTime);
};
using BrdcEphG = KeplerEphemeris<SystemGps>;
using BrdcEphC = KeplerEphemeris<SystemBds>;
using BrdcEphE = KeplerEphemeris<SystemGalileo>;
using BrdcEphJ = KeplerEphemeris<SystemQzss>;

struct BrdcEphR {
    static void AddRecord(const GLONav& record);
    static std::optional<SatelliteState> SatPosClock(const Epoch& time, int slot)
    {
        return SatPosClock(time, slot, time);
    }
    static std::optional<SatelliteState> SatPosClock(const Epoch& time, int slot,
                                                     const Epoch& recordTime);
    /// The frequency channel in the slot's first stored record; 0 when there is none.
    static int StoredChannel(int slot);
};

struct PreciseEphemeris {
    /// By satellite index, in any order of time. A position of all zeros, or a value of
    /// 0.999999999999, marks the sample as missing.
    static void AddSample(int sat, const Epoch& time, const XYZPosition& position, double clock);
    /// The clock lacks the relativistic term.
    static std::optional<SatelliteState> SatPosClock(const Epoch& time, int sat);
};

/// Any satellite by its index, from either source, in WGS-84 and with its GLONASS channel.
struct StaticEph {
    static std::optional<SatelliteState> SatPosClock(const Epoch& time, int sat, bool precise)
    {
        return SatPosClock(time, sat, precise, time);
    }
    static std::optional<SatelliteState> SatPosClock(const Epoch& time, int sat, bool precise,
                                                     const Epoch& recordTime);
};

} // namespace mostrane
