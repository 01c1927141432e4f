#include "foundation/BroadcastOrbits.h"

#include "foundation/SolverNumbers.h"

namespace mostrane {
namespace {

constexpr double LowestOrbit = 1.5e7;
constexpr double HighestMediumOrbit = 4e7;
constexpr double HighestQzssOrbit = 5e7; // its apogee lies at 4.54e7 m

bool IsOrbit(const XYZPosition& position, double highest)
{
    const double radiusSquared = position.Dot(position);
    return radiusSquared > Square(LowestOrbit) && radiusSquared < Square(highest);
}

/// An angle as a point of the unit circle, so that sums need no further sines.
struct Angle {
    double sine, cosine;

    static Angle Of(double radians)
    {
        // The harmonic corrections are this small; the series is then exact to the last bit.
        if (std::abs(radians) < 1e-4)
            return {radians - radians * radians * radians / 6, 1 - radians * radians / 2};
        return {std::sin(radians), std::cos(radians)};
    }
    Angle operator+(const Angle& other) const
    {
        return {sine * other.cosine + cosine * other.sine,
                cosine * other.cosine - sine * other.sine};
    }
};

struct EccentricAnomaly {
    double value;
    bool converged;
};

EccentricAnomaly SolveKepler(double meanAnomaly, double eccentricity)
{
    constexpr int MaxEvaluations = 30;
    double anomaly = meanAnomaly;
    for (int evaluation = 1; evaluation <= MaxEvaluations; ++evaluation) {
        const double previous = anomaly;
        anomaly = meanAnomaly + eccentricity * std::sin(anomaly);
        if (std::abs(anomaly - previous) <= 1e-13)
            return {anomaly, evaluation < MaxEvaluations};
    }
    return {anomaly, false};
}

/// The position in a frame in which the ascending node has the given longitude.
XYZPosition OrbitPosition(const KeplerNav& nav, const Angle& anomaly, double age, double node)
{
    const double scale = 1 - nav.e * anomaly.cosine;
    const Angle trueAnomaly{std::sqrt(1 - Square(nav.e)) * anomaly.sine / scale,
                            (anomaly.cosine - nav.e) / scale};
    const Angle latitude = trueAnomaly + Angle::Of(nav.omega);
    const auto [sin2, cos2] = latitude + latitude;

    const Angle u = latitude + Angle::Of(nav.cus * sin2 + nav.cuc * cos2);
    const double radius = Square(nav.sqrtA) * scale + nav.crs * sin2 + nav.crc * cos2;
    const Angle i = Angle::Of(nav.i0 + nav.iDot * age + nav.cis * sin2 + nav.cic * cos2);
    const Angle o = Angle::Of(node);
    const double x = radius * u.cosine, y = radius * u.sine;
    return {x * o.cosine - y * i.cosine * o.sine, x * o.sine + y * i.cosine * o.cosine, y * i.sine};
}

/// The elements of a BDS geostationary satellite refer to a plane tilted by 5°.
XYZPosition FromGeoFrame(const XYZPosition& p, double earthRotation)
{
    const Angle tilt = Angle::Of(-5 * RadiansPerDegree);
    const Angle spin = Angle::Of(earthRotation);
    const double y = p.Y * tilt.cosine + p.Z * tilt.sine;
    return {spin.cosine * p.X + spin.sine * y, -spin.sine * p.X + spin.cosine * y,
            -p.Y * tilt.sine + p.Z * tilt.cosine};
}

double ClockPolynomial(const KeplerNav& nav, const Epoch& time)
{
    double age = time.ToWeekSecond().second - nav.toc;
    if (std::abs(age) > SecondsPerWeek / 2)
        age -= std::copysign(SecondsPerWeek, age);
    return nav.af0 + age * (nav.af1 + age * nav.af2);
}

struct Motion {
    XYZPosition position, velocity;

    Motion Advanced(const Motion& rate, double seconds) const
    {
        return {position + rate.position * seconds, velocity + rate.velocity * seconds};
    }
};

/// The equations of motion of the GLONASS interface document, in km and s.
Motion GlonassRate(const Motion& state, const XYZPosition& luniSolar)
{
    constexpr double Mu = 398600.44;
    constexpr double Oblateness = 26332775766.45831; // 1.5 J2 μ a²
    constexpr double Spin = 7.292115e-5;
    const auto& [p, v] = state;
    const double inverseSquare = 1 / p.Dot(p);
    const double inverseCube = inverseSquare * std::sqrt(inverseSquare);
    const double bulge = Oblateness * inverseCube * inverseSquare;
    const double pull = -Mu * inverseCube - bulge * (1 - 5 * p.Z * p.Z * inverseSquare);
    const XYZPosition acceleration((pull + Spin * Spin) * p.X + 2 * Spin * v.Y,
                                   (pull + Spin * Spin) * p.Y - 2 * Spin * v.X,
                                   (pull - 2 * bulge) * p.Z);
    return {v, acceleration + luniSolar};
}

Motion RungeKuttaStep(const Motion& state, const XYZPosition& luniSolar, double step)
{
    const Motion k1 = GlonassRate(state, luniSolar);
    const Motion k2 = GlonassRate(state.Advanced(k1, step / 2), luniSolar);
    const Motion k3 = GlonassRate(state.Advanced(k2, step / 2), luniSolar);
    const Motion k4 = GlonassRate(state.Advanced(k3, step), luniSolar);
    return state.Advanced(k1.Advanced(k2, 2).Advanced(k3, 2).Advanced(k4, 1), step / 6);
}

} // namespace

std::optional<SatelliteState> KeplerState(SatelliteSystem system, const KeplerNav& nav,
                                          const Epoch& time)
{
    const bool isBds = system == SystemBds;
    if (isBds && BdsOrbitType(nav.satellite) == BdsUnknownOrbit)
        return {};
    const bool followsGps = system == SystemGps || system == SystemQzss;
    const double sqrtGm = followsGps ? std::sqrt(3.986005e14) : std::sqrt(3.986004418e14);
    const double spin = isBds ? 7.292115e-5 : EarthRotationRate;

    const double age = Epoch::DiffSeconds(time, nav.referenceTime);
    const double meanMotion = sqrtGm / (nav.sqrtA * nav.sqrtA * nav.sqrtA) + nav.deltaN;
    const EccentricAnomaly solved = SolveKepler(nav.m0 + meanMotion * age, nav.e);
    if (followsGps && !solved.converged)
        return {};
    const Angle anomaly = Angle::Of(solved.value);

    SatelliteState state;
    const double node = nav.omega0 + nav.omegaDot * age - spin * nav.toe;
    if (isBds && BdsOrbitType(nav.satellite) == BdsGeo)
        state.position = FromGeoFrame(OrbitPosition(nav, anomaly, age, node), spin * age);
    else
        state.position = OrbitPosition(nav, anomaly, age, node - spin * age);
    state.clock = ClockPolynomial(nav, time) -
                  2 * sqrtGm * nav.sqrtA * nav.e * anomaly.sine / Square(SpeedOfLight);

    if (!std::isfinite(state.position.Dot(state.position) + state.clock))
        return {};
    const double highest = system == SystemQzss ? HighestQzssOrbit : HighestMediumOrbit;
    if (followsGps && !IsOrbit(state.position, highest))
        return {};
    return state;
}

std::optional<SatelliteState> GlonassState(const GLONav& nav, const Epoch& time)
{
    constexpr double LongestStep = 30;
    const double age = Epoch::DiffSeconds(time, nav.referenceTime);
    Motion motion{nav.position, nav.velocity};
    for (double rest = age; rest != 0;) {
        const double step = std::clamp(rest, -LongestStep, LongestStep);
        motion = RungeKuttaStep(motion, nav.acceleration, step);
        rest -= step;
    }
    const SatelliteState state{motion.position * 1000, nav.gammaN * age - nav.tauN, nav.channel};
    if (!IsOrbit(state.position, HighestMediumOrbit) || !std::isfinite(state.clock))
        return {};
    return state;
}

} // namespace mostrane
