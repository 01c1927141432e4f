#pragma once

#include "StaticAPI.h"
#include "rinex/NavigationDecoder.h"

namespace Gorvath {

/// Navigation records in the solver's form.
struct BroadcastRecords {
    std::vector<GpsNavRecord_t> gps;
    std::vector<GlonassNavRecord_t> glonass;
    std::vector<BdsNavRecord_t> bds;
    std::vector<GalileoNavRecord_t> galileo;
    std::vector<GpsNavRecord_t> qzss;

    /// Takes what the solver reads: orbit, clock and health.
    void Add(const NavigationRecord& record);
    /// Points into this object.
    StaticNav_t View();
};

} // namespace Gorvath
