#pragma once

#include "foundation/BroadcastStore.h"
#include "foundation/Ionosphere.h"
#include "foundation/PreciseStore.h"
#include "foundation/Troposphere.h"

namespace mostrane {

/// All that the solvers of a process share; each member has its own lock. It exists from its first
/// use until the library is unloaded, and nothing empties it: a run also finds the ephemerides of
/// earlier runs.
struct ProcessData {
    static ProcessData& Instance()
    {
        static ProcessData data;
        return data;
    }

    Locked<KlobucharParameters> klobuchar;
    Locked<MeteoParameters> weather;
    BroadcastStore<BDSNav> bds{SatellitesPerSystem[2], 96};
    BroadcastStore<GALNav> galileo{SatellitesPerSystem[3], 576};
    BroadcastStore<GPSNav> gps{SatellitesPerSystem[0], 48};
    BroadcastStore<QZSNav> qzss{SatellitesPerSystem[4], 48};
    BroadcastStore<GLONav> glonass{SatellitesPerSystem[1], 192};
    PreciseStore precise;
};

} // namespace mostrane
