#pragma once

#include <compare>
#include <cstdint>

namespace mostrane {

inline constexpr int SecondsPerDay = 86400;
inline constexpr int SecondsPerWeek = 7 * SecondsPerDay;

struct WeekSecond {
    int week = 0;
    double second = 0;
};

/// An instant of GPS time, good to a nanosecond at any date. Damaged numbers (NaN, infinity) give
/// some meaningless but valid instant.
class Epoch {
public:
    std::int32_t day = 0;    // since 2000-01-01
    std::int32_t second = 0; // of the day
    double fraction = 0;

    static Epoch FromWeekSecond(int week, double secondOfWeek);
    WeekSecond ToWeekSecond() const;

    /// Carries fraction into seconds and seconds into days. A fraction within a nanosecond of the
    /// next second becomes that second.
    void Normalize();

    Epoch PlusSeconds(double seconds) const;
    Epoch MinusSeconds(double seconds) const { return PlusSeconds(-seconds); }

    /// a minus b; exact for whole seconds.
    static double DiffSeconds(const Epoch& a, const Epoch& b)
    {
        return (double(a.day) - b.day) * SecondsPerDay + (double(a.second) - b.second) +
               (a.fraction - b.fraction);
    }

    auto operator<=>(const Epoch&) const = default;
};

double ModifiedJulianDate(const Epoch& epoch);

} // namespace mostrane
