#pragma once

#include <algorithm>
#include <cmath>

// Trajectories count seconds of the GPS week, and a flight may pass the week's end.
namespace JqAlgorithm {

inline constexpr double GpsWeekSeconds = 604800;

inline double TimeOfWeek(double time)
{
    const double rest = std::fmod(time, GpsWeekSeconds);
    return rest < 0 ? rest + GpsWeekSeconds : rest;
}

/// From adjusted standard GPS time, which counts from 10^9 s after the first week's start. Exact:
/// the large sum would round.
inline double AdjustedToWeekTime(double time)
{
    return TimeOfWeek(TimeOfWeek(time) + TimeOfWeek(1e9));
}

/// Whether a cloud's time is adjusted standard GPS time. Its header's bit doesn't tell, since some
/// writers set it wrong. A flight may count on past its week's end, and standard time that wasn't
/// adjusted has passed 10^9.
inline bool IsAdjustedTime(double time)
{
    return std::abs(time) > 2 * GpsWeekSeconds && time < 1e9;
}

/// `time`, moved by whole weeks to lie nearest to `reference`.
inline double AlignToWeek(double time, double reference)
{
    const double rest = TimeOfWeek(time);
    return std::round((reference - rest) / GpsWeekSeconds) * GpsWeekSeconds + rest;
}

/// The span of some times, in one piece also across the week's end.
struct GpsTimeSpan {
    bool valid = false;
    double anchor = 0;
    double minimum = 0;
    double maximum = 0;

    void Add(double time)
    {
        if (!valid)
            anchor = minimum = maximum = TimeOfWeek(time);
        valid = true;
        time = AlignToWeek(time, anchor);
        minimum = std::min(minimum, time);
        maximum = std::max(maximum, time);
    }

    bool Overlaps(double start, double end, double tolerance) const
    {
        start = AlignToWeek(start, anchor);
        end = AlignToWeek(end, start);
        if (start > end)
            end += GpsWeekSeconds;
        return valid && end >= minimum - tolerance && start <= maximum + tolerance;
    }
};

/// A cloud's times read as its header says, and the other way, since some writers set the bit
/// wrong.
struct GpsTimeRange {
    GpsTimeSpan declared;
    GpsTimeSpan swapped;
    double start = 0; // since the first GPS week's; stays 0 when the times don't tell their week

    void Add(double time, bool adjustedStandardTime)
    {
        if (!std::isfinite(time))
            return;
        const double whole = IsAdjustedTime(time) ? time + 1e9 : time;
        if (whole > 2 * GpsWeekSeconds && (start == 0 || whole < start))
            start = whole;
        declared.Add(adjustedStandardTime ? time + 1e9 : time);
        swapped.Add(adjustedStandardTime ? time : time + 1e9);
    }
};

} // namespace JqAlgorithm
