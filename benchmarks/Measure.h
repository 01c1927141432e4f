#pragma once

#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <string>

#include <malloc.h>
#include <sys/resource.h>
#include <unistd.h>

// For benchmarks that run once, on files of real size, beside another program.
namespace JqBenchmark {

struct Cost {
    double seconds = 0;
    double cpuSeconds = 0; // of all threads and of programs that were waited for
    double peakMb = 0;     // of this process
};

inline double CpuSeconds()
{
    double total = 0;
    for (const int who : {int(RUSAGE_SELF), int(RUSAGE_CHILDREN)}) {
        rusage usage{};
        getrusage(who, &usage);
        for (const timeval& time : {usage.ru_utime, usage.ru_stime})
            total += time.tv_sec + time.tv_usec * 1e-6;
    }
    return total;
}

/// Of the calling thread alone.
inline double ThreadCpuMs()
{
    rusage usage{};
    getrusage(RUSAGE_THREAD, &usage);
    double total = 0;
    for (const timeval& time : {usage.ru_utime, usage.ru_stime})
        total += double(time.tv_sec) * 1e3 + double(time.tv_usec) * 1e-3;
    return total;
}

inline double PeakMb()
{
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("VmHWM:"))
            return std::stod(line.substr(6)) / 1024;
    return 0;
}

template <class Work>
Cost Measure(Work&& work)
{
    malloc_trim(0);                              // what making the data left behind
    std::ofstream("/proc/self/clear_refs") << 5; // forgets the peak so far
    const double cpu = CpuSeconds();
    const auto start = std::chrono::steady_clock::now();
    work();
    const std::chrono::duration<double> wall = std::chrono::steady_clock::now() - start;
    return {wall.count(), CpuSeconds() - cpu, PeakMb()};
}

inline Cost MeasureCommand(const std::string& command)
{
    return Measure([&] {
        if (std::system(command.c_str()) != 0)
            throw std::runtime_error("failed: " + command);
    });
}

inline void Report(benchmark::State& state, const Cost& ours)
{
    state.counters["seconds"] = ours.seconds;
    state.counters["cpu"] = ours.cpuSeconds;
    state.counters["peak_MB"] = ours.peakMb;
}

inline void Report(benchmark::State& state, const Cost& ours, const Cost& peer)
{
    Report(state, ours);
    state.counters["peer_seconds"] = peer.seconds;
    state.counters["peer_cpu"] = peer.cpuSeconds;
    state.counters["ours/peer"] = ours.seconds / peer.seconds;
}

/// A folder for large files, deleted with the object.
class Scratch {
public:
    Scratch()
    {
        if (!mkdtemp(m_path.data()))
            throw std::runtime_error("no scratch folder");
    }
    ~Scratch() { std::filesystem::remove_all(m_path); }
    Scratch(const Scratch&) = delete;
    Scratch& operator=(const Scratch&) = delete;

    std::string operator/(const std::string& name) const { return m_path + '/' + name; }

private:
    std::string m_path = std::filesystem::temp_directory_path() / "jq-benchmark-XXXXXX";
};

} // namespace JqBenchmark
