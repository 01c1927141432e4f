#pragma once

#include "foundation/Epoch.h"
#include "foundation/Positions.h"
#include "foundation/SatelliteNumbering.h"

#include <optional>

namespace mostrane {

/// A satellite at one instant, in the Earth-fixed frame of its own ephemeris.
struct SatelliteState {
    XYZPosition position;
    double clock = 0;       // seconds
    int glonassChannel = 0; // from GLONASS broadcast records only
};

/// A Keplerian broadcast record; times are on the system's own scale, angles radians.
struct KeplerNav {
    Epoch referenceTime; // toe
    int satellite = 0;   // PRN
    int health = 0;      // 0 = usable
    double toc = 0;      // seconds of the week, like toe
    double af0 = 0, af1 = 0, af2 = 0;
    double crs = 0, deltaN = 0, m0 = 0;
    double cuc = 0, e = 0, cus = 0, sqrtA = 0;
    double toe = 0, cic = 0, omega0 = 0, cis = 0;
    double i0 = 0, crc = 0, omega = 0, omegaDot = 0;
    double iDot = 0;

    bool IsUsable() const { return health == 0; }
};
using GPSNav = KeplerNav;
using QZSNav = KeplerNav;
using BDSNav = KeplerNav;
using GALNav = KeplerNav;

/// A GLONASS broadcast record, in km, km/s and km/s².
struct GLONav {
    Epoch referenceTime; // tb, in GPS time
    int satellite = 0;   // slot
    int channel = 0;
    double tauN = 0; // the negated clock bias of RINEX
    double gammaN = 0;
    XYZPosition position{}, velocity{};
    XYZPosition acceleration{}; // by sun and moon

    /// The health flag of GLONASS is not looked at.
    bool IsUsable() const { return true; }
};

/// Evaluates a record of GPS, QZSS, Galileo or BDS at a time of that system. The clock holds the
/// relativistic term. Nothing for a damaged record or a BDS satellite of unknown orbit type.
std::optional<SatelliteState> KeplerState(SatelliteSystem system, const KeplerNav& nav,
                                          const Epoch& time);

/// Integrates the state vector to a GPS time. Nothing for a damaged record.
std::optional<SatelliteState> GlonassState(const GLONav& nav, const Epoch& time);

} // namespace mostrane
