#include "foundation/TDResidualList.h"

#include "foundation/SatelliteNumbering.h"
#include "foundation/SolverNumbers.h"

namespace mostrane {
namespace {

int Hundredths(double cycles)
{
    return SaturatedInt(std::floor(cycles * 100 + 0.5));
}

} // namespace

void TDResidualList::Add(int sat, int refSat, const Epoch& epoch, int epochIndex, int lastEpoch1,
                         int lastEpoch2, double cycles1, double cycles2)
{
    const SatelliteSystem system = SatSys(sat);
    if (!(system & (SystemGps | SystemGlonass | SystemBds | SystemGalileo)))
        return;
    const auto found = std::ranges::find(m_entries, sat, &SatTDResidual::sat);
    auto& entry = found != m_entries.end() ? *found : m_entries.push_back({system, sat, refSat});
    entry.samples.RemoveIf([&](const TDResVal& old) { return old.epochIndex == epochIndex; });
    entry.samples.push_back(
        {epoch, epochIndex, lastEpoch1, lastEpoch2, Hundredths(cycles1), Hundredths(cycles2)});
}

} // namespace mostrane
