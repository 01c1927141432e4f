#pragma once

#include "StaticAPI.h"
#include "simulator/SimulatedSatellite.h"

#include <functional>
#include <span>

// GNSS observations with known truth, written from the physics: orbits, clocks, light time, Earth
// rotation, ionosphere, troposphere, noise and slips. The same input gives the same output.
//
//     const Sky sky({.duration = 2 * Hour, .systems = Gps | Bds});
//     const Receiver base{.mark = Site::At(30.5, 114.3, 40), .seed = 1};
//     const Receiver rover{.mark = base.mark.Neighbour({3000, 4000, 10}), .seed = 2};
//     Observations baseData = sky.Observe(base), roverData = sky.Observe(rover);
//     Navigation navigation = sky.Broadcast();
//     ... solve with base.Station(), rover.Station({2, -1, 3}), baseData.View() ...
//     rover.mark.ErrorOf(result.roverPosition).Horizontal()

namespace GnssSimulator {

enum Signal : unsigned {
    GpsL1 = 1 << 0,
    GpsL2 = 1 << 1,
    GpsL5 = 1 << 2,
    GlonassG1 = 1 << 3,
    GlonassG2 = 1 << 4,
    BdsB1I = 1 << 5,
    BdsB2I = 1 << 6, // sent up to PRN 18
    BdsB3I = 1 << 7,
    BdsB1C = 1 << 8, // these two above PRN 18
    BdsB2a = 1 << 9,
    GalileoE1 = 1 << 10,
    GalileoE5a = 1 << 11,
    GalileoE5b = 1 << 12,
    QzssL1 = 1 << 13,
    QzssL2 = 1 << 14,
    QzssL5 = 1 << 15,
    AllSignals = (1 << 16) - 1,
    FirstFrequencies = GpsL1 | GlonassG1 | BdsB1I | BdsB1C | GalileoE1 | QzssL1,
};

struct SignalInfo {
    Signal signal;
    System system;
    std::uint8_t code;     // in SignalObs_t
    const char* rinexCode; // band and attribute
    double baseMhz;
    double mhzPerChannel = 0;

    double Wavelength(int channel) const
    {
        return LightSpeed / ((baseMhz + channel * mhzPerChannel) * 1e6);
    }
};
std::span<const SignalInfo> Signals();

/// From `after` seconds into the session on, the phase of the signals is off by `cycles`.
struct Slip {
    int prn = 0;
    unsigned signalMask = 0;
    double after = 0;
    double cycles = 0;
};

/// A satellite is not tracked between two times of the session. PRN 0 is all of the systems.
struct Outage {
    unsigned systems = AllSystems;
    int prn = 0;
    double from = 0, to = 0;
};

struct Receiver {
    Site mark;
    unsigned seed = 1; // of noise, ambiguities and clock: give each receiver its own
    unsigned signalMask = AllSignals;
    double interval = 30;
    double maskDegrees = 10;
    /// How high houses or mountains stand at an azimuth from -180 to 180. Empty: nowhere.
    std::function<double(double azimuthDegrees)> skylineDegrees{};
    double antennaHeight = 0;
    double firstOffset = 0; // of the phase centre, upward, for the first frequencies
    double secondOffset = 0;
    double phaseNoise = 0.0015; // metres at the zenith; grows with 1 / √sin(elevation)
    double codeNoise = 0.25;
    /// A wall or trees nearby: each phase carries a slow sine of this many metres (rms), with a
    /// period between 5 and 25 minutes.
    double reflections = 0;
    double glonassShift = 0; // metres per channel by which makers' phases differ
    double tagOffset = 0;    // the time tags miss the round seconds by offset + drift × elapsed
    double tagDrift = 0;
    double clockDrift = 0;    // seconds a second; half a millisecond ahead, the clock is set back
    bool phasesRunOn = false; // when the clock is set back, only the ranges jump
    double extraWetDelay = 0; // at the zenith: local weather that no model knows
    std::vector<Slip> slips{};
    std::vector<Outage> outages{};
    /// Where the antenna is after so many seconds, seen from the mark. Empty: above the mark.
    std::function<NorthEastUp(double elapsed)> path{};

    Vector AntennaAt(double elapsed) const;
    /// The station record, with a position that is off as an approximate one is.
    StationInfo_t Station(const NorthEastUp& error = {}) const;
};

/// A wave that travels through the ionosphere, as on disturbed days: 100 to 300 km long, with a
/// period of 10 to 30 minutes.
struct IonosphereWave {
    double steepness = 0; // by how much the delay on GPS L1 at the zenith differs, at most; metres
                          // per metre. 4e-6 to 8e-6 on a disturbed day
    Vector towards{};     // of length 1, level at the stations
    double length = 200e3;
    double period = 20 * 60;
};

struct Scenario {
    double start = TimeOf(OriginWeek, 2 * Day + 2 * Hour); // ten in the morning in China
    double duration = 2 * Hour;                            // both ends are observed
    unsigned systems = AllSystems;
    double ionosphere = 1; // 1 is a quiet sun: at the zenith 1.5 m by night, 3.7 m by day
    double troposphere = 1;
    double wetDelay = 0.1; // at the zenith above the sea; 0.3 in a southern summer
    IonosphereWave wave{};
};

/// Views point into their owner.
struct Observations {
    std::vector<EpochObs_t> epochs;

    StaticObs_t View() { return {{static_cast<std::int32_t>(epochs.size()), epochs.data()}}; }
    EpochFeed_t Feed();

private:
    std::vector<TimeStamp> m_times;
};

struct Navigation {
    std::vector<GpsNavRecord_t> gps;
    std::vector<GlonassNavRecord_t> glonass;
    std::vector<BdsNavRecord_t> bds;
    std::vector<GalileoNavRecord_t> galileo;
    std::vector<GpsNavRecord_t> qzss;
    std::vector<PreciseBlock_t> precise;

    NavBodyData_Static_t BodyView();
    StaticNav_t View();
};

/// The satellites of one session, which any number of receivers may observe.
class Sky {
public:
    explicit Sky(const Scenario& scenario = {});

    const Scenario& scenario() const { return m_scenario; }
    const std::vector<Satellite>& satellites() const { return m_satellites; }

    Observations Observe(const Receiver& receiver) const;
    Navigation Broadcast() const;
    /// Samples every 15 minutes and no broadcast records. The blocks have no room for QZSS.
    Navigation Precise() const;

    /// The recommended settings, for the systems of this sky.
    SolConfig_t Config() const;

private:
    Scenario m_scenario;
    std::vector<Satellite> m_satellites;
};

} // namespace GnssSimulator
