#pragma once

#include "foundation/SatelliteNumbering.h"
#include "foundation/TDResidualList.h"

// The time structure of a solution. Satellites are satellite indices; epoch indices are positions
// in the run's SDObsDataList.

namespace mostrane {

/// The groups of satellites that share a reference satellite. The first six are the system slots.
enum ReferenceSlot : int {
    SlotGps,
    SlotGlonass,
    SlotBds,
    SlotGalileo,
    SlotQzss,
    SlotBds3,
    SlotBdsSecondGroup, // PRN 19 to 64, when the others pair B1I with B2I
};
inline constexpr int SystemSlotCount = 6;
inline constexpr int ReferenceSlotCount = 7;

struct TimePeriod {
    Epoch start, end; // both included

    bool Contains(const Epoch& time) const { return start <= time && time <= end; }
};

/// A satellite that is left out inside a window.
struct SatTrack {
    int sat = 0;
    TimePeriod window;
};
using SatTrackList = RecordList<SatTrack, "SatTrackList">;

/// One satellite within one period; the epochs are those at which it is usable.
struct PeriodSatInfo {
    int system = 0;
    int sat = 0;
    int firstEpoch = -1;
    int lastEpoch = -1;
    int epochCount = 0;
    double meanElevation = 0; // degrees, of rover and base
    int slipEvents = 0;       // its samples in the period's tdResiduals
};
using PeriodSatList = RecordList<PeriodSatInfo, "PeriodSatList">;

inline void SortPeriodSatellites(PeriodSatList& satellites)
{
    std::ranges::sort(satellites, {}, &PeriodSatInfo::sat);
}

/// A stretch of epochs that keeps one reference satellite per slot.
struct StaticPeriod {
    Epoch start, end;
    int firstEpoch = -1;
    int lastEpoch = -1;
    int epochCount = 0;
    std::array<int, ReferenceSlotCount> refSat = {-1, -1, -1, -1, -1, -1, -1}; // -1 = none
    std::array<PeriodSatList, SystemSlotCount> satLists{};                     // sorted by sat
    TDResidualList tdResiduals{};
};

/// In time order, without overlap.
class StaticPeriodList : public RecordList<StaticPeriod, "StaticPeriodList"> {
public:
    void KeepFirst72()
    {
        while (count() > 72)
            erase(count() - 1);
    }
};

/// The caller's rules for the reference satellites of the periods inside a window.
class PeriodRefsat {
public:
    Epoch start, end;
    std::array<int, SystemSlotCount> refSat = {-1, -1, -1, -1, -1, -1}; // imposed when above 0

    /// Bars a satellite from being chosen; an invalid index is ignored. Both views of a BDS
    /// satellite share one flag.
    void Bar(int sat) { m_barred[FlagOf(sat)] = SatSys(sat) != SystemNone; }
    bool IsBarred(int sat) const { return m_barred[FlagOf(sat)]; }

private:
    static int FlagOf(int sat)
    {
        const SatelliteSystem system = SatSys(sat);
        return system == SystemBds3 ? SatNo(SystemBds, BdsPrn(sat)) : system ? sat : 0;
    }

    std::array<bool, MaxSatellite + 1> m_barred{};
};
using PeriodRefsatList = RecordList<PeriodRefsat, "PeriodRefsatList">;

} // namespace mostrane
