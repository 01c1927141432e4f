#include "simulator/SimulatedSatellite.h"

// The inertial frame is the Earth-fixed frame of time 0.

namespace GnssSimulator {
namespace {

constexpr double TrackStep = 30;
constexpr double GpsAheadOfBds = 14;
constexpr double GpsAheadOfUtc = 18; // since 2017
constexpr double GeosynchronousAxis = 42164170;
constexpr Vector Pz90Origin{-0.36, 0.08, 0.18};

double Wrapped(double angle)
{
    return std::remainder(angle, FullTurn);
}

/// The gradient of the potential of a flattened Earth (PZ-90).
Vector Gravity(const Vector& p)
{
    constexpr double Gm = 3.9860044e14, J2 = 1.08263e-3, Radius = 6378136;
    const double r = p.Length();
    const double flattening = 1.5 * J2 * Radius * Radius / (r * r);
    const double polar = 5 * p.z * p.z / (r * r);
    const Vector bulge = Vector{p.x * (1 - polar), p.y * (1 - polar), p.z * (3 - polar)};
    return (p + bulge * flattening) * (-Gm / (r * r * r));
}

} // namespace

std::vector<Satellite> Satellite::Constellation(unsigned systems, double start, double end)
{
    std::vector<Satellite> all;
    const auto add = [&](System of, int number, const Orbit& orbit) {
        if (systems & of)
            all.push_back(Satellite(of, number, orbit));
    };
    // The index-th of `count` satellites spread evenly over `planes` planes.
    const auto walker = [](Orbit orbit, int index, int count, int planes) {
        orbit.node += FullTurn * (index % planes) / planes;
        orbit.perigee = 0.7 * index;
        orbit.meanAnomaly = FullTurn * (index / planes * planes + index % planes) / count +
                            0.4 * (index % planes) - orbit.perigee;
        return orbit;
    };
    // A geosynchronous orbit whose ground track is centred on a longitude.
    const auto above = [](double longitude, double inclination, double eccentricity, double node) {
        const double perigee = 270 * Degree;
        return Orbit{GeosynchronousAxis, eccentricity, inclination * Degree,
                     node * Degree,      perigee,      (longitude - node) * Degree - perigee};
    };

    for (int i = 0; i < 30; ++i)
        add(Gps, i + 1, walker({26560e3, 0.004 + 0.0005 * i, 55 * Degree, 0.3}, i, 30, 6));
    for (int i = 0; i < 24; ++i)
        add(Glonass, i + 1, walker({25510e3, 0.001, 64.8 * Degree, 1.1}, i % 8 * 3 + i / 8, 24, 3));
    for (int i = 0; i < 24; ++i)
        add(Galileo, i + 1, walker({29600e3, 0.0003, 56 * Degree, 0.8}, i, 24, 3));
    for (int i = 0; i < 3; ++i)
        add(Qzss, i + 2, above(137, 41, 0.075, 20 + 120 * i));

    constexpr std::pair<int, double> BdsGeo[] = {{1, 140}, {2, 80},   {3, 110.5}, {4, 160},
                                                 {5, 59},  {59, 145}, {60, 84}};
    for (const auto& [number, longitude] : BdsGeo)
        add(Bds, number, above(longitude, 1.2, 0.0005, 50.0 * number));
    for (int i = 0; const int number : {6, 7, 8, 9, 10, 38, 39, 40}) {
        add(Bds, number, above(i == 3 || i == 4 ? 95 : 118, 55, 0.005, 120 * i + 40 * (i / 3)));
        ++i;
    }
    for (int i = 0, number = 11; number <= 46; ++number) {
        const bool isMeo = number == 11 || number == 12 || number == 14 ||
                           (number >= 19 && number != 31 && (number < 38 || number > 40));
        if (isMeo)
            add(Bds, number, walker({27906e3, 0.001, 55 * Degree, 1.9}, i++, 27, 3));
    }

    for (Satellite& satellite : all) {
        if (satellite.system == Glonass)
            satellite.Integrate(std::floor(start / Day) * Day - 6 * Hour, end + 6 * Hour);
    }
    return all;
}

Satellite::Satellite(System of, int number, const Orbit& orbit)
    : system(of), prn(number), m_orbit(orbit)
{
    const auto varied = [&](double size, int salt) {
        return size * std::sin(prn * salt + int(of));
    };
    m_clockBias = varied(system == Galileo ? 4e-3 : 5e-4, 3);
    m_clockDrift = varied(5e-12, 5);
    if (system == Glonass) {
        // Opposite satellites of a plane mostly share a channel.
        constexpr int Channels[3][4] = {{1, -4, 5, 6}, {-2, -7, 0, -1}, {4, -3, 3, 2}};
        channel = prn == 17 ? -6 : Channels[(prn - 1) / 8][(prn - 1) % 4];
    } else if (!IsBdsGeo()) {
        KeplerElements_t& p = m_perturbations;
        p.deltaN = 4e-9;
        p.omegaDot = orbit.axis == GeosynchronousAxis ? -2e-9 : -8e-9;
        p.iDot = varied(1e-10, 7);
        p.cus = varied(8e-6, 11);
        p.cuc = varied(4e-6, 13);
        p.crs = varied(80, 17);
        p.crc = varied(250, 19);
        p.cis = varied(1e-7, 23);
        p.cic = varied(2e-7, 29);
    }
}

double Satellite::Gm() const
{
    return system == Gps || system == Qzss ? 3.986005e14 : 3.986004418e14;
}

double Satellite::Spin() const
{
    return system == Bds || system == Glonass ? 7.292115e-5 : EarthSpin;
}

double Satellite::MeanAnomaly(double time) const
{
    const double a = m_orbit.axis;
    return Wrapped(m_orbit.meanAnomaly + (std::sqrt(Gm() / a) / a + m_perturbations.deltaN) * time);
}

double Satellite::EccentricAnomaly(double time) const
{
    const double mean = MeanAnomaly(time), e = m_orbit.eccentricity;
    double anomaly = mean + e * std::sin(mean);
    for (int round = 0; round < 2 + (e > 0.02); ++round)
        anomaly -= (anomaly - e * std::sin(anomaly) - mean) / (1 - e * std::cos(anomaly));
    return anomaly;
}

Vector Satellite::InertialPosition(double time) const
{
    const KeplerElements_t& p = m_perturbations;
    const double anomaly = EccentricAnomaly(time), e = m_orbit.eccentricity;
    const Vector ellipse =
        Vector{std::cos(anomaly) - e, std::sqrt(1 - e * e) * std::sin(anomaly), 0} * m_orbit.axis;
    const double fromNode = std::atan2(ellipse.y, ellipse.x) + m_orbit.perigee;
    const double s = std::sin(2 * fromNode), c = std::cos(2 * fromNode);
    return Vector{ellipse.Length() + p.crs * s + p.crc * c, 0, 0}
        .AboutZ(fromNode + p.cus * s + p.cuc * c)
        .AboutX(m_orbit.inclination + p.iDot * time + p.cis * s + p.cic * c)
        .AboutZ(m_orbit.node + p.omegaDot * time);
}

Vector Satellite::Position(double time) const
{
    if (system == Glonass)
        return IntegratedState(time).position.AboutZ(-Spin() * time) + Pz90Origin;
    return InertialPosition(time).AboutZ(-Spin() * time);
}

double Satellite::RelativisticClock(double time) const
{
    if (system == Glonass)
        return 0; // its broadcast clock has no such term
    const double radialMotion =
        std::sqrt(Gm() * m_orbit.axis) * m_orbit.eccentricity * std::sin(EccentricAnomaly(time));
    return -2 * radialMotion / (LightSpeed * LightSpeed);
}

KeplerElements_t Satellite::Elements(double systemTime) const
{
    const double time = systemTime + (system == Bds ? GpsAheadOfBds : 0);
    KeplerElements_t out = m_perturbations;
    out.prn = prn;
    out.toc = StampOf(systemTime);
    out.toe = systemTime - std::floor(systemTime / Week) * Week;
    out.issueOfData = int(out.toe / 1800) % 256;
    out.af0 = SteadyClock(time);
    out.af1 = m_clockDrift;
    out.sqrtA = std::sqrt(m_orbit.axis);
    out.e = m_orbit.eccentricity;
    out.m0 = MeanAnomaly(time);
    out.i0 = m_orbit.inclination + out.iDot * time;
    out.omega = Wrapped(m_orbit.perigee);
    double nodeLongitude = m_orbit.node + (out.omegaDot - Spin()) * time;
    if (IsBdsGeo()) {
        // The same ellipse over a plane that is tilted by 5°, where its node is well defined.
        const auto tilted = [&](const Vector& inOrbit) {
            return inOrbit.AboutX(m_orbit.inclination).AboutZ(nodeLongitude).AboutX(-5 * Degree);
        };
        const Vector pole = tilted({0, 0, 1});
        const Vector perigee = tilted(Vector{1, 0, 0}.AboutZ(m_orbit.perigee));
        const Vector node = Vector{0, 0, 1}.Cross(pole);
        out.i0 = std::acos(pole.z);
        out.omega = std::atan2(node.Cross(perigee).Dot(pole), node.Dot(perigee));
        nodeLongitude = std::atan2(node.y, node.x);
    }
    out.omega0 = Wrapped(nodeLongitude + Spin() * out.toe);
    return out;
}

GlonassNavRecord_t Satellite::GlonassRecord(double utc) const
{
    const double time = utc + GpsAheadOfUtc;
    const State inertial = IntegratedState(time);
    const Vector p = inertial.position.AboutZ(-Spin() * time) * 1e-3;
    const Vector v =
        inertial.velocity.AboutZ(-Spin() * time) * 1e-3 - Vector{0, 0, Spin()}.Cross(p);
    GlonassNavRecord_t out{};
    out.slot = prn;
    out.channel = channel;
    out.time = StampOf(utc);
    out.frameTime = utc - std::floor(utc / Week) * Week;
    out.clockBias = SteadyClock(time);
    out.gammaN = m_clockDrift;
    out.x = p.x, out.y = p.y, out.z = p.z;
    out.vx = v.x, out.vy = v.y, out.vz = v.z;
    return out;
}

void Satellite::Integrate(double start, double end)
{
    constexpr double h = TrackStep;
    m_trackStart = start;
    State state{InertialPosition(start),
                InertialPosition(start + 0.5) - InertialPosition(start - 0.5)};
    for (double time = start; time <= end + h; time += h) {
        m_track.push_back(state);
        // Nyström's fourth-order step.
        const auto [p, v] = state;
        const Vector first = Gravity(p);
        const Vector middle = Gravity(p + v * (h / 2) + first * (h * h / 8));
        const Vector last = Gravity(p + v * h + middle * (h * h / 2));
        state = {p + v * h + (first + middle * 2) * (h * h / 6),
                 v + (first + middle * 4 + last) * (h / 6)};
    }
}

/// The cubic through the two neighbouring states, good to 0.03 mm.
Satellite::State Satellite::IntegratedState(double time) const
{
    const double steps = (time - m_trackStart) / TrackStep;
    const auto index = static_cast<std::size_t>(steps);
    const State &from = m_track.at(index), &to = m_track.at(index + 1);
    const double t = steps - double(index);
    const Vector way = to.position - from.position;
    const Vector linear = from.velocity * TrackStep;
    const Vector cubic = linear + to.velocity * TrackStep - way * 2;
    const Vector square = way - linear - cubic;
    return {from.position + (linear + (square + cubic * t) * t) * t,
            (linear + (square * 2 + cubic * (3 * t)) * t) * (1 / TrackStep)};
}

} // namespace GnssSimulator
