#pragma once

#include "foundation/Epoch.h"
#include "foundation/RecordList.h"
#include "foundation/SatelliteNumbering.h"

namespace mostrane {

/// A day may hold millions of these. Epochs of differences stand on whole seconds.
struct tResVal {
    std::uint32_t second = 0; // since 1980-01-01, which lasts until 2116
    std::int32_t value = 0;   // 0.1 mm, truncated toward zero

    static std::uint32_t SecondOf(const Epoch& time);
    Epoch Time() const;
};
/// In time order.
using tResValueList = RecordList<tResVal, "tResValueList">;

/// The series of the first and of the second frequency.
using Residual = std::array<tResValueList, 2>;

struct SatResList {
    int satellite = 0;
    Residual residuals{};
};

/// The accepted double-difference residuals of a solution; satellites stand in the order in which
/// they first got one.
class ResidualList {
public:
    /// Frequency 0 is the first, any other the second. Times must not go back within a series.
    void AddSatResidual(int frequency, int satellite, const Epoch& time, double metres);
    /// Empty series for a satellite without residuals.
    const Residual& Find(int satellite) const;

    int count() const { return m_satellites.count(); }
    const SatResList& at(int index) const { return m_satellites.at(index); }
    auto begin() const { return m_satellites.begin(); }
    auto end() const { return m_satellites.end(); }
    /// Keeps the memory, which the next pass will need again.
    void clear();

private:
    RecordList<SatResList, "ResidualList"> m_satellites;
    std::array<std::uint8_t, MaxSatellite + 1> m_places{}; // by satellite: position + 1, or 0
    std::vector<SatResList> m_emptied;
};

/// What the statistics of a span without residuals read.
inline constexpr double NoResidual = 999;

struct SpanStatistics {
    double mean = NoResidual;
    double stdDev = NoResidual; // about the mean, divided by n
    double rms = NoResidual;
};

/// In metres, over the samples from start to end, both included.
SpanStatistics ResidualStats(const Residual& residual, int frequency, const Epoch& start,
                             const Epoch& end);

} // namespace mostrane
