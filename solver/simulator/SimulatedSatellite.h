#pragma once

#include "simulator/SimulatedSpace.h"

#include <vector>

namespace GnssSimulator {

/// The system bits of the exported records.
enum System : unsigned { Gps = 1, Glonass = 2, Bds = 4, Galileo = 8, Qzss = 16, AllSystems = 31 };

/// A satellite with its true orbit and clock, and the broadcast records that describe them.
///
/// The orbits are functions of absolute time alone, so that simulations in one process agree in
/// the solver's shared stores. GLONASS orbits are integrated with the Earth's flattening and agree
/// between simulations that start on the same day.
class Satellite {
public:
    /// The constellations of the systems, valid from `start` to `end`.
    static std::vector<Satellite> Constellation(unsigned systems, double start, double end);

    System system = Gps;
    int prn = 0;
    int channel = 0; // GLONASS

    /// Earth-fixed, WGS-84.
    Vector Position(double time) const;
    /// The clock offset in seconds as precise products give it, and what relativity adds to it.
    double SteadyClock(double time) const { return m_clockBias + m_clockDrift * time; }
    double RelativisticClock(double time) const;

    /// The record for the instant at which the system's own time scale reads `systemTime`.
    KeplerElements_t Elements(double systemTime) const;
    GlonassNavRecord_t GlonassRecord(double utc) const;

private:
    struct Orbit {
        double axis = 0, eccentricity = 0, inclination = 0;
        double node = 0, perigee = 0, meanAnomaly = 0; // at time 0
    };
    struct State {
        Vector position, velocity;
    };

    Satellite(System system, int prn, const Orbit& orbit);

    bool IsBdsGeo() const { return system == Bds && m_orbit.inclination < 10 * Degree; }
    double Gm() const;
    double Spin() const;
    double MeanAnomaly(double time) const;
    double EccentricAnomaly(double time) const;
    Vector InertialPosition(double time) const;
    void Integrate(double start, double end);
    State IntegratedState(double time) const;

    Orbit m_orbit;
    KeplerElements_t m_perturbations{}; // only its rates and harmonic terms
    double m_clockBias = 0, m_clockDrift = 0;
    double m_trackStart = 0;
    std::vector<State> m_track; // GLONASS: inertial states at equal steps
};

} // namespace GnssSimulator
