#include "simulator/SimulatedSky.h"

#include <algorithm>
#include <utility>

namespace GnssSimulator {
namespace {

/// SplitMix64: unlike the distributions of <random>, the same in every standard library.
class Random {
public:
    explicit Random(std::uint64_t seed) : m_state(seed) {}

    /// In (0, 1).
    double Uniform()
    {
        std::uint64_t z = m_state += 0x9e3779b97f4a7c15;
        z = (z ^ z >> 30) * 0xbf58476d1ce4e5b9;
        z = (z ^ z >> 27) * 0x94d049bb133111eb;
        return (double((z ^ z >> 31) >> 12) + 0.5) * 0x1p-52;
    }
    double Gaussian()
    {
        const double radius = std::sqrt(-2 * std::log(Uniform()));
        return radius * std::cos(FullTurn * Uniform());
    }

private:
    std::uint64_t m_state;
};

/// A number in (-1, 1) that belongs to a receiver, a satellite and a signal; 0 leaves one out.
double Trait(std::uint64_t receiverSeed, int prn, unsigned signal)
{
    return 2 * Random(receiverSeed << 32 | std::uint64_t(prn) << 20 | signal).Uniform() - 1;
}

/// The group delay on GPS L1 of a thin shell whose content follows the sun and the wave.
double IonosphereDelay(const IonosphereWave& wave, const Vector& station, const Vector& direction,
                       double time)
{
    constexpr double ShellRadius = 6371e3 + 350e3;
    const double along = station.Dot(direction);
    const double way =
        std::sqrt(along * along + ShellRadius * ShellRadius - station.Dot(station)) - along;
    const Vector pierce = (station + direction * way) * (1 / ShellRadius);
    const Vector twoInTheAfternoon = Vector{1, 0, 0}.AboutZ(FullTurn * (14 * Hour - time) / Day);
    const double daylight = std::max(pierce.Dot(twoInTheAfternoon), 0.0);
    const double turns = ShellRadius * pierce.Dot(wave.towards) / wave.length - time / wave.period;
    const double swell = wave.steepness * wave.length / FullTurn * std::sin(FullTurn * turns);
    return (1.5 + 2.2 * daylight + swell) / pierce.Dot(direction);
}

/// The standard atmosphere, mapped by Chao's functions.
double TroposphereDelay(double height, double seaLevelWet, double extraWet, double sinElevation)
{
    const double tangent =
        sinElevation / std::sqrt(std::max(1 - sinElevation * sinElevation, 1e-20));
    const double dry = 2.31 * std::exp(-height / 8400);
    const double wet = seaLevelWet * std::exp(-height / 2500) + extraWet;
    return dry / (sinElevation + 0.00143 / (tangent + 0.0445)) +
           wet / (sinElevation + 0.00035 / (tangent + 0.017));
}

bool Sends(const Satellite& satellite, const SignalInfo& info)
{
    if (info.system != satellite.system)
        return false;
    if (info.signal == BdsB2I)
        return satellite.prn <= 18;
    return satellite.prn > 18 || !(info.signal & (BdsB1C | BdsB2a));
}

/// The way of one signal, followed in the inertial frame of the instant of reception.
struct Ray {
    Ray(const Satellite& satellite, const Vector& antenna, double reception)
    {
        double travel = 0.08;
        for (int round = 0; round < 3; ++round) {
            transmission = reception - travel;
            const Vector sight =
                satellite.Position(transmission).AboutZ(-EarthSpin * travel) - antenna;
            length = sight.Length();
            direction = sight * (1 / length);
            travel = length / LightSpeed;
        }
    }

    double transmission = 0;
    double length = 0;
    Vector direction;
};

/// One receiver during one session.
class Tracker {
public:
    Tracker(const Scenario& scenario, const Receiver& receiver,
            std::span<const Satellite> satellites)
        : m_scenario(scenario), m_receiver(receiver), m_satellites(satellites),
          m_noise(~std::uint64_t(receiver.seed)), m_hiddenUntil(satellites.size()),
          m_arcs(satellites.size())
    {
    }

    void Measure(double elapsed, EpochObs_t& epoch)
    {
        const double tagOffset = m_receiver.tagOffset + m_receiver.tagDrift * elapsed;
        epoch.time = StampOf(m_scenario.start + elapsed, tagOffset);
        m_elapsed = elapsed;
        m_antenna = m_receiver.AntennaAt(elapsed);
        m_height =
            m_receiver.mark.height + (m_antenna - m_receiver.mark.position).Dot(m_receiver.mark.up);
        const double freeClock = 4e-4 * Trait(m_receiver.seed, 0, 0) +
                                 2e-9 * Trait(m_receiver.seed, 1, 0) * elapsed +
                                 m_receiver.clockDrift * elapsed;
        constexpr double Millisecond = 1e-3;
        m_setBack = Millisecond * std::round(freeClock / Millisecond);
        m_clock = freeClock - m_setBack;
        const double reception = m_scenario.start + elapsed + tagOffset - m_clock;

        for (std::size_t i = 0; i < m_satellites.size(); ++i) {
            const bool wasTracked = std::exchange(m_arcs[i].isOpen, false);
            if (elapsed < m_hiddenUntil[i] || IsInOutage(m_satellites[i]))
                continue;
            const Ray ray(m_satellites[i], m_antenna, reception);
            const double belowMask =
                std::sin(m_receiver.maskDegrees * Degree) - ray.direction.Dot(m_receiver.mark.up);
            constexpr double FastestRise = 3e-4; // rad/s
            if (belowMask > 0)
                m_hiddenUntil[i] = elapsed + belowMask / FastestRise;
            else if (epoch.satelliteCount < EpochObs_t::MaxSatellites && !IsBehindSkyline(ray)) {
                m_arcs[i].isOpen = true;
                m_arcs[i].number += !wasTracked;
                Track(m_satellites[i], m_arcs[i].number, ray, epoch);
            }
        }
    }

private:
    bool IsInOutage(const Satellite& satellite) const
    {
        return std::ranges::any_of(m_receiver.outages, [&](const Outage& outage) {
            return outage.systems & satellite.system &&
                   (outage.prn == 0 || outage.prn == satellite.prn) && m_elapsed >= outage.from &&
                   m_elapsed <= outage.to;
        });
    }

    bool IsBehindSkyline(const Ray& ray) const
    {
        if (!m_receiver.skylineDegrees)
            return false;
        const Site& mark = m_receiver.mark;
        const double azimuth =
            std::atan2(ray.direction.Dot(mark.east), ray.direction.Dot(mark.north));
        return ray.direction.Dot(mark.up) <
               std::sin(m_receiver.skylineDegrees(azimuth / Degree) * Degree);
    }

    /// Whole cycles, and fractions of receiver and satellite that double differences remove. The
    /// count of cycles begins anew with each arc.
    double PhaseOffset(int prn, Signal signal, int arc) const
    {
        const std::uint64_t countSeed = m_receiver.seed + 1'000'000ULL * (arc - 1);
        double cycles = std::round(5e4 * Trait(countSeed, prn, signal)) +
                        Trait(m_receiver.seed, 0, signal) + Trait(0, prn, signal);
        for (const Slip& slip : m_receiver.slips) {
            if (slip.prn == prn && slip.signalMask & signal && m_elapsed >= slip.after)
                cycles += slip.cycles;
        }
        return cycles;
    }

    /// The two frequencies of a satellite meet the reflected wave at different points of its sine.
    double Reflection(const Satellite& satellite, Signal signal) const
    {
        constexpr unsigned Period = 1 << 16, Start = 1 << 17; // beyond the signals' bits
        const auto trait = [&](unsigned kind) {
            return Trait(m_receiver.seed, satellite.prn, kind);
        };
        const double period = 900 + 600 * trait(Period | satellite.system);
        const double turns = m_elapsed / period + trait(Start | signal);
        return std::numbers::sqrt2 * m_receiver.reflections * std::sin(FullTurn * turns);
    }

    void Track(const Satellite& satellite, int arc, const Ray& ray, EpochObs_t& epoch)
    {
        const double sinElevation = ray.direction.Dot(m_receiver.mark.up);
        const double satelliteClock =
            satellite.SteadyClock(ray.transmission) + satellite.RelativisticClock(ray.transmission);
        const double common =
            ray.length + LightSpeed * (m_clock - satelliteClock) +
            m_scenario.troposphere * TroposphereDelay(m_height, m_scenario.wetDelay,
                                                      m_receiver.extraWetDelay, sinElevation);
        const double delayOnL1 =
            m_scenario.ionosphere *
            IonosphereDelay(m_scenario.wave, m_antenna, ray.direction, ray.transmission);
        const double noiseScale = 1 / std::sqrt(sinElevation);

        SatelliteObs_t out{};
        out.system = static_cast<std::uint8_t>(satellite.system);
        out.prn = satellite.prn;
        for (const SignalInfo& info : Signals()) {
            if (!(m_receiver.signalMask & info.signal) || !Sends(satellite, info))
                continue;
            const double wavelength = info.Wavelength(satellite.channel);
            const double ionosphere = delayOnL1 * std::pow(wavelength * 1575.42e6 / LightSpeed, 2);
            const double offset =
                info.signal & FirstFrequencies ? m_receiver.firstOffset : m_receiver.secondOffset;
            const double range = common - offset * sinElevation;
            const double phaseError = m_receiver.phaseNoise * noiseScale * m_noise.Gaussian() +
                                      Reflection(satellite, info.signal) +
                                      m_receiver.glonassShift * satellite.channel;
            const double codeError = m_receiver.codeNoise * noiseScale * m_noise.Gaussian();
            SignalObs_t& signal = out.signalSlots[out.signalCount++];
            signal.code = info.code;
            signal.range = range + ionosphere + codeError;
            signal.phase = (range - ionosphere + phaseError) / wavelength +
                           (m_receiver.phasesRunOn ? LightSpeed * m_setBack / wavelength : 0) +
                           PhaseOffset(satellite.prn, info.signal, arc);
        }
        if (out.signalCount > 0)
            epoch.satellites[epoch.satelliteCount++] = out;
    }

    const Scenario& m_scenario;
    const Receiver& m_receiver;
    std::span<const Satellite> m_satellites;
    Random m_noise;
    std::vector<double> m_hiddenUntil;
    struct Arc {
        bool isOpen = false;
        int number = 0;
    };
    std::vector<Arc> m_arcs; // the latest of each satellite
    double m_elapsed = 0;
    Vector m_antenna;
    double m_height = 0;
    double m_clock = 0; // ahead of GPS time
    double m_setBack = 0;
};

} // namespace

Vector Receiver::AntennaAt(double elapsed) const
{
    return path ? mark.Offset(path(elapsed)).position : mark.position + mark.up * antennaHeight;
}

Observations Sky::Observe(const Receiver& receiver) const
{
    Tracker tracker(m_scenario, receiver, m_satellites);
    Observations out;
    out.epochs.resize(static_cast<std::size_t>(m_scenario.duration / receiver.interval + 1e-6) + 1);
    for (std::size_t i = 0; i < out.epochs.size(); ++i)
        tracker.Measure(double(i) * receiver.interval, out.epochs[i]);
    return out;
}

} // namespace GnssSimulator
