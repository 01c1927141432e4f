#pragma once

#include "foundation/Positions.h"
#include "foundation/RWObsData.h"
#include "foundation/SmoothOrbits.h"

#include <span>

namespace mostrane {

/// What a receiver measured of one satellite; 0 = none. Values 0 to 2 are the frequency slots;
/// 3 and 4 are B1C and B2a, the two slots of the BDS-3 view.
struct SatelliteSignals {
    int sat = 0;
    std::array<double, 5> code{};  // metres
    std::array<double, 5> phase{}; // cycles
};

struct ZDSatellite {
    int sat = 0;
    int glonassChannel = 0;
    PerFrequencySlot code{};
    PerFrequencySlot phase{};
    // The rest stays zero for a satellite without an orbit.
    AzEl azimuthElevation{};
    XYZPosition satPosition{}; // at transmission, in the Earth-fixed frame of that instant
    XYZPosition satVelocity{};
    double geometricRange = 0;
    double rangeModel = 0;
    double sinElevation = 0;
    double satClock = 0; // seconds
    double relativity = 0;
};

/// What the configuration says about the satellites of an epoch.
struct SatelliteOptions {
    bool usePreciseEphemeris = false;
    /// GPS, GLONASS, BDS, Galileo, QZSS.
    std::array<bool, 5> systemEnabled = {true, true, true, true, true};
    double elevationMask = 0; // radians; GLONASS needs 0.44 at least
    int bdsSecondSlot = 1;    // the frequency slot of the second signal: bdsFreq2 - 1
    int galileoSecondSlot = 1;

    /// The frequency slot of a satellite's second signal. BDS above PRN 18 sends no B2I.
    int SecondSlot(int sat) const;
};

/// One epoch of one receiver. It may be filled again and again, which saves its allocations.
class ZDObsData : public RWObsData<ZDSatellite> {
public:
    static constexpr std::size_t MaxInputSatellites = 150;

    /// Keeps the satellites that have code and phase in some slot; of a satellite given twice, the
    /// later entry. A number that is not finite, or a negative code, counts as absent.
    void SetObservations(const Epoch& time, std::span<const SatelliteSignals> observations);

    /// Computes the geometry at transmission and fills bandSatellites. Returns whether some
    /// satellite is usable on both its first and its second frequency.
    bool ComputeSatellites(const XYZPosition& receiver, const SatelliteOptions& options);

private:
    void Store(int sat, const SatelliteSignals& measured, int firstValue, int valueCount);
    bool LocateSatellite(ZDSatellite& satellite, bool precise);

    SmoothOrbits m_orbits;
};

/// The way of a signal, with the satellite's clock and the Earth's rotation, in metres.
double RangeModel(const XYZPosition& receiver, const XYZPosition& satellite, double distance,
                  double clock);

/// The periodic clock term and the path delay in the Earth's field, in metres, with the sign that
/// the range model subtracts.
double RelativisticCorrection(const XYZPosition& receiver, const XYZPosition& satellite,
                              const XYZPosition& velocity);

} // namespace mostrane
