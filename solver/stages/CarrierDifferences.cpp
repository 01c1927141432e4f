#include "stages/CarrierDifferences.h"

namespace mostrane {

CarrierDifferences::CarrierDifferences(const SolveData& data, int mode, const XYZPosition& rover,
                                       bool withIonosphere)
    : m_data(data), m_stations(rover, data.basePosition, data.atmosphere),
      m_withIonosphere(withIonosphere), m_observables{Observable(data.config, ModeL1),
                                                      Observable(data.config, ModeL2)}
{
    if (mode != ModeL2)
        m_carriers.push_back(0);
    if (mode != ModeL1)
        m_carriers.push_back(1);
}

CarrierDifference CarrierDifferences::SingleDifference(const SDSatellite& satellite) const
{
    const SatModel model = ComputeSatModel(0, satellite, m_stations);
    CarrierDifference difference{.sat = satellite.sat, .partials = model.lineOfSight};
    for (const int carrier : m_carriers) {
        const Combination phase = m_observables[carrier].Of(satellite);
        const double modelled = model.value - phase.ionoFactor * model.ionoDelay -
                                m_data.AntennaCorrection(phase, model);
        difference.metres[carrier] = satellite.phase[carrier] * phase.wavelength - modelled;
        difference.wavelength[carrier] = phase.wavelength;
    }
    return difference;
}

std::span<const CarrierDifference> CarrierDifferences::Form(SDObsData& epoch,
                                                            const StaticPeriod& period)
{
    if (m_withIonosphere)
        epoch.Follow(m_stations);
    std::array<CarrierDifference, ReferenceSlotCount> references;
    for (int slot = 0; slot < ReferenceSlotCount; ++slot) {
        if (const SDSatellite& reference = epoch[period.refSat[slot]]; reference.usable)
            references[slot] = SingleDifference(reference);
    }
    m_differences.clear();
    for (const SDSatellite& satellite : epoch.UsableSatellites()) {
        const CarrierDifference& reference = references[m_observables[0].SlotOf(satellite.sat)];
        if (reference.sat == 0 || reference.sat == satellite.sat)
            continue;
        CarrierDifference& difference = m_differences.emplace_back(SingleDifference(satellite));
        difference.reference = reference.sat;
        difference.partials = difference.partials - reference.partials;
        for (const int carrier : m_carriers)
            difference.metres[carrier] -= reference.metres[carrier];
    }
    return m_differences;
}

} // namespace mostrane
