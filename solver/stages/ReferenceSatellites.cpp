#include "foundation/StaticEph.h"
#include "stages/StaticSolve.h"
#include "stages/Tuning.h"

namespace mostrane {
namespace {

constexpr int NoReference = -1;

/// In the order in which they first occur, which breaks ties.
PeriodSatList CollectPeriodSatellites(SDObsDataList& epochs, const StaticPeriod& period)
{
    PeriodSatList satellites;
    std::array<int, MaxSatellite + 1> places;
    places.fill(-1);
    for (int index = period.firstEpoch; index <= period.lastEpoch; ++index) {
        for (const SDSatellite& satellite : epochs[index].UsableSatellites()) {
            const int sat = satellite.sat;
            if (places[sat] < 0) {
                places[sat] = satellites.count();
                satellites.push_back({.system = SatSys(sat), .sat = sat, .firstEpoch = index});
            }
            PeriodSatInfo& info = satellites[places[sat]];
            info.lastEpoch = index;
            ++info.epochCount;
            info.meanElevation += (satellite.roverElevation + satellite.baseAzEl.elevation) / 2;
        }
    }
    for (PeriodSatInfo& info : satellites)
        info.meanElevation *= DegreesPerRadian / info.epochCount;
    return satellites;
}

void SortGlonassByChannel(std::vector<PeriodSatInfo>& satellites)
{
    // Read once: another thread may be adding records to the store.
    std::array<int, MaxSatellite + 1> channels{};
    for (const PeriodSatInfo& info : satellites)
        channels[info.sat] = BrdcEphR::StoredChannel(info.sat - SatNo(SystemGlonass, 1) + 1);
    std::ranges::stable_sort(satellites, {}, [&](const auto& info) { return channels[info.sat]; });
}

/// Picks the reference satellites of one period: satellite indices, or NoReference.
class ReferenceChooser {
public:
    ReferenceChooser(const SolveSetup& setup, const StaticPeriod& period,
                     const PeriodSatList& satellites)
        : m_setup(setup), m_config(setup.config), m_period(period), m_satellites(satellites)
    {
    }

    /// The caller's wishes replace a choice, those for the whole solution last; they make none
    /// where no satellite qualifies.
    int Choose(int slot) const
    {
        int reference = slot == SlotGlonass ? ChooseGlonassReference() : LongestObserved(slot);
        for (const PeriodRefsat& window : m_setup.periodReferences) {
            if (Covers(window))
                reference = Overruled(reference, slot, window.refSat);
        }
        return Overruled(reference, slot, m_setup.globalReferences);
    }

private:
    bool Covers(const PeriodRefsat& window) const
    {
        return window.start.MinusSeconds(1) <= m_period.start &&
               m_period.end <= window.end.PlusSeconds(1);
    }

    bool IsBarredReference(int sat) const
    {
        for (const PeriodRefsat& window : m_setup.periodReferences) {
            if (Covers(window))
                return window.IsBarred(sat);
        }
        return false;
    }

    bool BelongsTo(int slot, int sat) const
    {
        if (slot == SlotBdsSecondGroup)
            return SatSys(sat) == SystemBds && BdsPrn(sat) > LastBds2Prn;
        return ReferenceSlotOf(sat, m_config) == slot;
    }

    /// Of two with as many epochs, the higher. A geostationary satellite keeps its multipath for
    /// hours and would hand it to every double difference.
    int LongestObserved(int slot) const
    {
        int best = NoReference;
        std::pair bestRank(m_config.minPeriodEpochs, 0.0);
        for (const PeriodSatInfo& info : m_satellites) {
            const std::pair rank(info.epochCount, info.meanElevation);
            if (BelongsTo(slot, info.sat) && rank > bestRank && !IsBdsGeo(info.sat) &&
                !IsBarredReference(info.sat)) {
                best = info.sat;
                bestRank = rank;
            }
        }
        return best;
    }

    /// The well-observed satellite nearest to the median channel, which keeps the differences of
    /// wavelength small.
    int ChooseGlonassReference() const
    {
        std::vector<PeriodSatInfo> sorted;
        std::ranges::copy_if(m_satellites, std::back_inserter(sorted),
                             [](const auto& info) { return info.system == SystemGlonass; });
        if (sorted.empty())
            return NoReference;
        SortGlonassByChannel(sorted);
        const int needed = GlonassEpochsNeeded(
            std::ranges::max(sorted, {}, &PeriodSatInfo::epochCount).epochCount);

        const int count = int(sorted.size());
        const bool odd = count % 2 == 1;
        // Outward from the middle; of an odd number the two outermost never serve.
        for (int step = 0; step < std::max(count / 2, 1); ++step) {
            const PeriodSatInfo& lower = sorted[(count - 1) / 2 - step];
            const PeriodSatInfo& upper = sorted[count / 2 + step];
            if (lower.epochCount >= needed && upper.epochCount >= needed) {
                if (lower.meanElevation == upper.meanElevation)
                    return odd ? upper.sat : lower.sat;
                return lower.meanElevation > upper.meanElevation ? lower.sat : upper.sat;
            }
            if (lower.epochCount >= needed)
                return lower.sat;
            if (upper.epochCount >= needed)
                return upper.sat;
        }
        return NoReference;
    }

    int GlonassEpochsNeeded(int mostEpochs) const
    {
        const double span = Epoch::DiffSeconds(m_period.end, m_period.start);
        const int needed =
            SaturatedInt(span / (tuning::GlonassReferenceDivisor * m_config.interval));
        return mostEpochs < needed ? int(mostEpochs / tuning::GlonassReferenceDivisor) : needed;
    }

    /// The satellite that the caller names for a slot, or 0 or less.
    int Imposed(int slot, const std::array<int, SystemSlotCount>& wishes) const
    {
        if (m_config.bdsFreq2 != 2)
            return wishes[slot == SlotBdsSecondGroup ? SlotBds : slot];
        if (slot == SlotBdsSecondGroup)
            return SatNo(SystemBds, BdsPrn(wishes[SlotBds3]));
        return slot == SlotBds && BdsPrn(wishes[slot]) >= LastBds2Prn ? 0 : wishes[slot];
    }

    int Overruled(int reference, int slot, const std::array<int, SystemSlotCount>& wishes) const
    {
        const int imposed = Imposed(slot, wishes);
        if (reference == NoReference || imposed <= 0)
            return reference;
        const bool observed = m_satellites.FindBy(&PeriodSatInfo::sat, imposed).epochCount > 0;
        return observed && SatSys(imposed) == SatSys(reference) ? imposed : NoReference;
    }

    const SolveSetup& m_setup;
    const SolveConfig& m_config;
    const StaticPeriod& m_period;
    const PeriodSatList& m_satellites;
};

void ChooseReferenceSatellites(const SolveSetup& setup, const PeriodSatList& satellites,
                               StaticPeriod& period)
{
    const ReferenceChooser chooser(setup, period, satellites);
    for (int slot = 0; slot < ReferenceSlotCount; ++slot)
        period.refSat[slot] = chooser.Choose(slot);
    // A BDS satellite serves once: by B1C and B2a only where the older signals don't do.
    if (period.refSat[SlotBdsSecondGroup] != NoReference)
        period.refSat[SlotBds3] = NoReference;
    if (setup.config.bdsFreq2 != 2)
        period.refSat[SlotBdsSecondGroup] = NoReference;
}

/// Leaves in every epoch the satellites that are observed long enough and have their reference
/// beside them.
void PruneEpochs(const StaticPeriod& period, const PeriodSatList& satellites,
                 const SolveConfig& config, SDObsDataList& epochs)
{
    std::array<bool, MaxSatellite + 1> shortLived{};
    for (const PeriodSatInfo& info : satellites)
        shortLived[info.sat] = info.epochCount < config.minPeriodEpochs;
    const Observable observable(config, ModeL1);
    for (int index = period.firstEpoch; index <= period.lastEpoch; ++index) {
        SDObsData& epoch = epochs[index];
        for (SDSatellite& satellite : epoch.satellites())
            satellite.usable &= !shortLived[satellite.sat];
        std::array<bool, ReferenceSlotCount> hasReference;
        std::ranges::transform(period.refSat, hasReference.begin(),
                               [&](int reference) { return epoch[reference].usable; });
        for (SDSatellite& satellite : epoch.satellites())
            satellite.usable &= hasReference[observable.SlotOf(satellite.sat)];
    }
}

bool LacksReferences(const StaticPeriod& period)
{
    return std::ranges::count(period.refSat, NoReference) == ReferenceSlotCount;
}

} // namespace

int StaticSolve::Preprocess()
{
    for (StaticPeriod& period : periods) {
        PeriodSatList satellites = CollectPeriodSatellites(epochs, period);
        ChooseReferenceSatellites(*this, satellites, period);
        PruneEpochs(period, satellites, config, epochs);
        SortPeriodSatellites(satellites);
        for (const PeriodSatInfo& info : satellites)
            period.satLists[SystemSlot(info.sat)].push_back(info);
    }
    periods.RemoveIf(LacksReferences);
    if (!config.UsesOnlyBds()) {
        for (StaticPeriod& period : periods)
            period.refSat[SlotBds3] = period.refSat[SlotBdsSecondGroup] = NoReference;
    }
    return periods.empty() ? STATIC_NO_REFERENCE_SATELLITE : STATIC_PREPROCESSED;
}

} // namespace mostrane
