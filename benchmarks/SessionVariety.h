#pragma once

#include "simulator/SimulatedSky.h"

#include <atomic>
#include <cmath>
#include <future>
#include <vector>

// What sessions of every day differ in, for programs that judge the solver by many of them.

namespace GnssSimulator {

/// A wall nearby: what its reflections add to each phase, in metres.
inline constexpr double Wall = 0.007;

/// In [from, to), another for every session and purpose.
inline double Varied(double from, double to, int session, int purpose)
{
    const double x = std::sin(session * 12.9898 + purpose * 78.233) * 43758.5453;
    return from + (to - from) * (x - std::floor(x));
}

inline IonosphereWave WaveAbove(const Site& site, int session)
{
    const double bearing = Varied(0, FullTurn, session, 5);
    return {.steepness = Varied(4e-6, 8e-6, session, 6),
            .towards = site.north * std::cos(bearing) + site.east * std::sin(bearing),
            .length = Varied(100e3, 300e3, session, 7),
            .period = Varied(10 * 60, 30 * 60, session, 8)};
}

/// Leaves and branches hide each satellite for some seconds to two minutes at a time. The count of
/// cycles begins anew after each, also when that was between two epochs.
inline void StandUnderTrees(Receiver& receiver, double share, double duration, int session)
{
    receiver.phaseNoise = 0.004;
    receiver.codeNoise = 1;
    receiver.reflections = Wall;
    for (int prn = 1; prn <= 64; ++prn) {
        int purpose = 1000 * prn;
        const auto varied = [&](double from, double to) {
            return Varied(from, to, session, ++purpose);
        };
        for (double from = varied(-120, 120); from < duration;) {
            const double to = from + varied(5, 120);
            receiver.outages.push_back({.prn = prn, .from = from, .to = to});
            for (const unsigned mask : {unsigned(FirstFrequencies), ~FirstFrequencies})
                receiver.slips.push_back({prn, mask, to, std::round(varied(-30, 30))});
            from = to + varied(5, 120) * (1 - share) / share;
        }
    }
}

/// What `solve` gives for each session from `first` on.
template <class Solve>
auto SolveSessions(int first, int count, int threads, const Solve& solve)
{
    std::vector<decltype(solve(0))> outcomes(count);
    std::atomic<int> next = 0;
    std::vector<std::future<void>> running;
    for (int i = 0; i < threads; ++i) {
        running.push_back(std::async(std::launch::async, [&] {
            for (int session = next++; session < count; session = next++)
                outcomes[session] = solve(first + session);
        }));
    }
    for (std::future<void>& worker : running)
        worker.get();
    return outcomes;
}

} // namespace GnssSimulator
