#pragma once

#include "foundation/Positions.h"
#include "foundation/RWObsData.h"
#include "foundation/SmoothOrbits.h"

#include <span>

namespace mostrane {

/// What a receiver measured of one satellite; 0 = none.
struct SatelliteSignals {
    int sat = 0;
    PerCarrier code{};  // metres
    PerCarrier phase{}; // cycles

    bool Has(int carrier) const { return code[carrier] > 0 && phase[carrier] != 0; }
};

struct ZDSatellite : SatelliteSignals {
    // All this stays zero for a satellite without an orbit.
    int glonassChannel = 0;
    std::array<bool, CarrierCount> tracked{}; // has code and phase, and stands above the mask
    AzEl azimuthElevation{};
    XYZPosition satPosition{}; // at transmission, in the Earth-fixed frame of that instant
    XYZPosition satVelocity{};
    double geometricRange = 0;
    double rangeModel = 0; // less the satellite's clock
    double sinElevation = 0;
    double satClock = 0; // seconds
    double relativity = 0;

    bool IsTracked() const { return tracked[0] || tracked[1]; }
};

/// What the configuration says about the satellites of an epoch.
struct SatelliteOptions {
    bool usePreciseEphemeris = false;
    /// GPS, GLONASS, BDS, Galileo, QZSS.
    std::array<bool, 5> systemEnabled = {true, true, true, true, true};
    double elevationMask = 0; // radians; GLONASS needs 0.44 at least
};

/// One epoch of one receiver. It may be filled again and again, which saves its allocations.
class ZDObsData : public RWObsData<ZDSatellite> {
public:
    static constexpr std::size_t MaxInputSatellites = 150;

    /// Keeps the satellites that have code and phase on some carrier; of a satellite given twice,
    /// the later entry. A number that is not finite, or a negative code, counts as absent.
    void SetObservations(const Epoch& time, std::span<const SatelliteSignals> observations);

    /// Computes the geometry at transmission, and who is tracked. Returns whether some satellite is
    /// on both its carriers.
    bool ComputeSatellites(const XYZPosition& receiver, const SatelliteOptions& options);

private:
    void Store(const SatelliteSignals& measured);
    bool LocateSatellite(ZDSatellite& satellite, bool precise);

    SmoothOrbits m_orbits;
};

/// The way of a signal through the turning frame, in metres, from its straight distance there.
double RangeModel(const XYZPosition& receiver, const XYZPosition& satellite, double distance);

/// The periodic clock term and the path delay in the Earth's field, in metres, with the sign that
/// the range model subtracts.
double RelativisticCorrection(const XYZPosition& receiver, const XYZPosition& satellite,
                              const XYZPosition& velocity);

} // namespace mostrane
