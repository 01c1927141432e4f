#pragma once

#include "foundation/Epoch.h"
#include "foundation/RecordList.h"

namespace mostrane {

/// An epoch-to-epoch jump that the cycle-slip screening flagged.
struct TDResVal {
    Epoch epoch;
    int epochIndex = -1;
    int lastEpoch1 = -1; // the epochs it was compared with, per frequency
    int lastEpoch2 = -1;
    int residual1 = 0; // hundredths of a cycle, saturating
    int residual2 = 0;
};

struct SatTDResidual {
    int system = 0;
    int sat = 0;
    int refSat = 0;
    RecordList<TDResVal, "tResValueList"> samples{};

    int count() const { return samples.count(); }
};

/// A period's log of flagged jumps: at most one per satellite and epoch, the latest. Satellites of
/// QZSS and of the BDS-3 view are not logged.
class TDResidualList {
public:
    void Add(int sat, int refSat, const Epoch& epoch, int epochIndex, int lastEpoch1,
             int lastEpoch2, double cycles1, double cycles2);
    /// An empty entry for a satellite without samples.
    const SatTDResidual& Find(int sat) const { return m_entries.FindBy(&SatTDResidual::sat, sat); }
    void clear() { m_entries.clear(); }

private:
    RecordList<SatTDResidual, "SysTDResidual"> m_entries;
};

} // namespace mostrane
