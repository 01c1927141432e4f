#pragma once

#include "Measure.h"

#include <QElapsedTimer>
#include <QTimer>

#include <algorithm>

namespace JqBenchmark {

/// While it lives, a timer of the window's thread notes how long the window answered nobody. On a
/// busy machine much of that is others' time; the thread's own processor time isn't.
class LongestStop {
public:
    LongestStop()
    {
        QObject::connect(&m_tick, &QTimer::timeout, [this] { note(); });
        m_clock.start();
        m_tick.start(5);
    }

    void report(benchmark::State& state, const std::string& name = "stop")
    {
        note();
        state.counters[name + "_ms"] = m_longestMs;
        state.counters[name + "_cpu_ms"] = m_longestCpuMs;
    }

private:
    void note()
    {
        m_longestMs = std::max(m_longestMs, double(m_clock.nsecsElapsed()) * 1e-6);
        m_clock.restart();
        const double cpuMs = ThreadCpuMs();
        m_longestCpuMs = std::max(m_longestCpuMs, cpuMs - m_cpuMs);
        m_cpuMs = cpuMs;
    }

    QTimer m_tick;
    QElapsedTimer m_clock;
    double m_cpuMs = ThreadCpuMs();
    double m_longestMs = 0;
    double m_longestCpuMs = 0;
};

} // namespace JqBenchmark
