#pragma once

#include "foundation/PeriodRecords.h"
#include "foundation/SDObsData.h"
#include "stages/SolveConfig.h"

namespace mostrane {

/// The two carriers of a satellite, in hertz.
struct CarrierPair {
    double f1 = 0, f2 = 0;
};

/// By reference slot; GLONASS stands there with channel 0.
using FrequencyTable = std::array<CarrierPair, ReferenceSlotCount>;
FrequencyTable BuildFrequencyTable(const SolveConfig& config);
CarrierPair GlonassCarriers(int channel);

/// The ReferenceSlot whose reference a satellite is differenced against; -1 for an invalid index.
int ReferenceSlotOf(int sat, const SolveConfig& config);

/// The phase a·φ1 + b·φ2.
struct Combination {
    double a = 0, b = 0;
    double frequency = 0; // a·f1 + b·f2
    double wavelength = 0;
    double ionoFactor = 0; // the k of the satellite model: 1 for GPS L1, 0 for Lc
    double firstShare = 0; // a·f1 / frequency: how much of a path on the first carrier it shows

    double Cycles(const SDSatellite& satellite) const
    {
        return a * satellite.phase[0] + b * satellite.phase[1];
    }
    double Metres(const SDSatellite& satellite) const { return Cycles(satellite) * wavelength; }
};

/// ModeL1L2 gives the first of its two observables; the second is that of ModeL2.
Combination ComputeCombination(const CarrierPair& carriers, int mode);

/// The combination of one mode for every satellite: make it once per stage.
class Observable {
public:
    Observable(const SolveConfig& config, int mode);

    /// The ReferenceSlot of a valid satellite index.
    int SlotOf(int sat) const { return m_slots[sat]; }
    /// GLONASS by the satellite's channel.
    Combination Of(const auto& satellite) const
    {
        const int slot = SlotOf(satellite.sat);
        return slot == SlotGlonass
                   ? ComputeCombination(GlonassCarriers(satellite.glonassChannel), m_mode)
                   : m_bySlot[slot];
    }

private:
    int m_mode;
    std::array<Combination, ReferenceSlotCount> m_bySlot;
    std::array<std::uint8_t, MaxSatellite + 1> m_slots{};
};

} // namespace mostrane
