#pragma once

#include <array>

namespace mostrane {

/// The system bits of the exported records. BDS-3 is a second view of the BDS satellites above
/// PRN 18, for their signals B1C and B2a: its number n is PRN n + 18.
enum SatelliteSystem : int {
    SystemNone = 0,
    SystemGps = 1,
    SystemGlonass = 2,
    SystemBds = 4,
    SystemGalileo = 8,
    SystemQzss = 16,
    SystemBds3 = 32,
};

/// A satellite index runs from 1 to this; 0 is no satellite.
inline constexpr int MaxSatellite = 223;
inline constexpr int LastBds2Prn = 18;

/// Satellites per system slot: GPS, GLONASS, BDS, Galileo, QZSS, BDS-3. Indices follow this order,
/// and the system bit of a slot is 1 << slot.
inline constexpr std::array<int, 6> SatellitesPerSystem = {35, 32, 64, 37, 9, 46};

/// The satellite index, or 0 when the system has no such number.
constexpr int SatNo(int system, int number)
{
    int offset = 0;
    for (int slot = 0; slot < int(SatellitesPerSystem.size()); ++slot) {
        if (system == 1 << slot)
            return number >= 1 && number <= SatellitesPerSystem[slot] ? offset + number : 0;
        offset += SatellitesPerSystem[slot];
    }
    return 0;
}

/// The system slot 0 to 5 of a satellite index and its number there; -1 and 0 for an invalid one.
constexpr int SystemSlot(int sat, int* number = nullptr)
{
    for (int slot = 0; sat >= 1 && slot < int(SatellitesPerSystem.size()); ++slot) {
        if (sat <= SatellitesPerSystem[slot]) {
            if (number)
                *number = sat;
            return slot;
        }
        sat -= SatellitesPerSystem[slot];
    }
    if (number)
        *number = 0;
    return -1;
}

constexpr SatelliteSystem SatSys(int sat, int* number = nullptr)
{
    const int slot = SystemSlot(sat, number);
    return slot < 0 ? SystemNone : SatelliteSystem(1 << slot);
}

/// The PRN of a BDS satellite in either view; 0 for the other systems.
constexpr int BdsPrn(int sat)
{
    int number = 0;
    const SatelliteSystem system = SatSys(sat, &number);
    return system == SystemBds ? number : system == SystemBds3 ? number + LastBds2Prn : 0;
}

enum BdsOrbit : int { BdsUnknownOrbit = 0, BdsGeo = 1, BdsIgso = 2, BdsMeo = 3 };

constexpr BdsOrbit BdsOrbitType(int prn)
{
    const auto within = [prn](int first, int last) { return prn >= first && prn <= last; };
    if (within(1, 5) || within(59, 61))
        return BdsGeo;
    if (within(6, 10) || prn == 13 || prn == 16 || within(38, 40))
        return BdsIgso;
    if (within(11, 14) || within(19, 30) || within(32, 46))
        return BdsMeo;
    return BdsUnknownOrbit;
}

/// Takes a satellite index, in either BDS view.
constexpr bool IsBdsGeo(int sat)
{
    return BdsOrbitType(BdsPrn(sat)) == BdsGeo;
}

/// The frequency channel of a GLONASS slot where no broadcast record tells it; 0 beyond slot 24.
int GlonassChannel(int slot);

/// The RINEX band of a signal code, or 0 when the system has no such code. B1I and B2I count as
/// 21 and 27, which keeps them apart from B1C (1) and B2b (7).
int SignalBand(int system, int code);

} // namespace mostrane
