#pragma once

#include "gnss/observations/FileCursor.h"
#include "rinex/Signals.h"

#include <functional>
#include <optional>

namespace Gorvath {

/// One broadcast record as the file has it. Caches hold these bytes as they are.
struct NavigationRecord {
    Satellite satellite;
    std::array<std::uint8_t, 6> filler{};
    double time = 0; // seconds since 1970 on the system's own scale: UTC for GLONASS
    /// Three numbers of the first line, then four of each further line; 0 where it is blank.
    std::array<double, 31> values{};

    double GpsTime() const;
};
static_assert(sizeof(NavigationRecord) == 264);

/// Four of alpha, then four of beta.
using Klobuchar = std::array<double, 8>;

struct NavigationFile {
    std::vector<NavigationRecord> records;
    std::optional<Klobuchar> klobuchar; // of GPS
};

/// Reads RINEX 2 or 3. What can't be used is passed over: SBAS, NavIC, damaged records, and whole
/// files of another version or kind. `tick` is called now and then, and may throw.
NavigationFile DecodeRinexNavigation(JqIO::Gnss::FileCursor& file,
                                     const std::function<void()>& tick = {});

} // namespace Gorvath
