#include "stages/CarrierDifferences.h"

namespace mostrane {

CarrierDifferences::CarrierDifferences(const SolveData& data, int mode, const XYZPosition& rover)
    : m_data(data), m_stations(rover, data.basePosition, data.atmosphere),
      m_observables{Observable(data.config, ModeL1), Observable(data.config, ModeL2)}
{
    if (mode != ModeL2)
        m_carriers.push_back(0);
    if (mode != ModeL1)
        m_carriers.push_back(1);
}

CarrierDifference CarrierDifferences::SingleDifference(SDObsData& epoch, int sat) const
{
    const SatModel model = epoch.ComputeSatModel(0, sat, m_stations);
    const SDSatellite& satellite = epoch[sat];
    CarrierDifference difference{.sat = sat, .partials = model.lineOfSight};
    for (const int carrier : m_carriers) {
        const Combination phase = m_observables[carrier].Of(satellite);
        const int slot = carrier == 0 ? 0 : phase.carriers.secondSlot;
        const double modelled = model.value - phase.ionoFactor * model.ionoDelay -
                                m_data.AntennaCorrection(phase, model);
        difference.metres[carrier] = satellite.phase[slot] * phase.wavelength - modelled;
        difference.wavelength[carrier] = phase.wavelength;
        difference.phaseSlot[carrier] = slot;
    }
    return difference;
}

std::span<const CarrierDifference> CarrierDifferences::Form(SDObsData& epoch,
                                                            const StaticPeriod& period)
{
    std::array<CarrierDifference, ReferenceSlotCount> references;
    for (int slot = 0; slot < ReferenceSlotCount; ++slot) {
        if (period.refSat[slot] > 0 && epoch.usableSatellites.Contains(period.refSat[slot]))
            references[slot] = SingleDifference(epoch, period.refSat[slot]);
    }
    m_differences.clear();
    for (const int sat : epoch.usableSatellites) {
        const CarrierDifference& reference = references[m_observables[0].SlotOf(sat)];
        if (reference.sat == 0 || reference.sat == sat)
            continue;
        CarrierDifference& difference = m_differences.emplace_back(SingleDifference(epoch, sat));
        difference.reference = reference.sat;
        difference.partials = difference.partials - reference.partials;
        for (const int carrier : m_carriers)
            difference.metres[carrier] -= reference.metres[carrier];
    }
    return m_differences;
}

} // namespace mostrane
