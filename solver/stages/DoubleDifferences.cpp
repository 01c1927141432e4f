#include "stages/DoubleDifferences.h"

namespace mostrane {

double AprioriSigma(const SolveConfig& config, int mode)
{
    const Combination gps = ComputeCombination(BuildFrequencyTable(config)[SlotGps], mode);
    return 2 * config.phaseNoise * gps.wavelength * std::hypot(gps.a, gps.b);
}

kerv::dMatrix BaselineCovariance(const kerv::dMatrix& cofactors, const BaselineEstimate& estimate)
{
    return cofactors.SubMatrix(0, 0, 3, 3) *
           (estimate.rms < tuning::Nothing ? 0 : Square(estimate.sigma0));
}

void ResetObservationCounts(DoubleDifferenceResult& result)
{
    for (AmbRstInfo& record : result.ambiguities)
        record.used = record.rejected = {};
    result.residuals.clear();
}

CommonParameters::CommonParameters(const SolveData& data, int mode)
    : rover(data.roverPosition), biasCount(data.glonassFlag ? FrequencyCount(mode) : 0)
{
}

kerv::dMatrix CommonParameters::Values() const
{
    const kerv::dMatrix all(5, 1, {rover.X, rover.Y, rover.Z, biasRate[0], biasRate[1]});
    return all.SubMatrix(0, 0, Count(), 1);
}

bool CommonParameters::DropUnobservedBiasRates(const PassSums& sums, SolveData& data)
{
    if (std::count(sums.glonassUsed.begin(), sums.glonassUsed.begin() + biasCount, 0) == 0)
        return false;
    data.glonassFlag = false;
    biasCount = 0;
    return true;
}

void CommonParameters::AddPriorConstraints(double aprioriSigma, NormalEquations& equations) const
{
    const double weight = Square(aprioriSigma / tuning::BiasRateSigma);
    for (int i = 0; i < biasCount; ++i) {
        const double misfit = -biasRate[i];
        equations.normal(3 + i, 3 + i) += weight;
        equations.rhs(3 + i, 0) += misfit * weight;
        equations.unweightedRhs(3 + i, 0) += misfit;
    }
}

double CommonParameters::Apply(const kerv::dMatrix& increment)
{
    const XYZPosition move(increment(0, 0), increment(1, 0), increment(2, 0));
    rover = rover + move;
    for (int i = 0; i < biasCount; ++i)
        biasRate[i] += increment(3 + i, 0);
    return move.Length();
}

DoubleDifferencer::DoubleDifferencer(SolveData& data, int mode, TroposphereSource troposphere,
                                     const CommonParameters& common, const AmbRstInfoList& records)
    : m_data(data), m_mode(mode), m_troposphere(troposphere), m_biasRate(common.biasRate),
      m_stations(common.rover, data.basePosition, data.atmosphere),
      m_observables{Observable(data.config, mode), Observable(data.config, ModeL2)},
      m_wideLanes(data.results.GetFixedResult(ModeLw).ambiguities), m_recordIndex(records),
      m_wideLaneIndex(m_wideLanes), m_parameterIndex(data.ambiguities)
{
}

std::span<const DoubleDifference> DoubleDifferencer::Form(const StaticPeriod& period,
                                                          int epochIndex, int frequency)
{
    SDObsData& epoch = m_data.epochs[epochIndex];
    epoch.Follow(m_stations);
    const Observable& observable = m_observables[frequency];
    for (int slot = 0; slot < ReferenceSlotCount; ++slot) {
        m_references[slot].sat = 0;
        if (const SDSatellite& reference = epoch[period.refSat[slot]]; reference.usable)
            m_references[slot] = Reduce(reference, observable);
    }

    m_rows.clear();
    for (const SDSatellite& satellite : epoch.UsableSatellites()) {
        const int sat = satellite.sat;
        const int slot = observable.SlotOf(sat);
        const SingleDifference& reference = m_references[slot];
        if (reference.sat == 0 || reference.sat == sat)
            continue;
        const AmbIdx records = FindRecords(sat, epochIndex);
        if (records.resultIndex < 0 || (m_mode == ModeLc && records.wideLaneIndex < 0) ||
            (slot == SlotGlonass && records.parameterIndex < 0))
            continue;
        DoubleDifference& row = m_rows.emplace_back(Reduce(satellite, observable), &reference, slot,
                                                    records.resultIndex);
        RemoveKnownParts(records, frequency, row);
    }
    const auto satellite = [](const DoubleDifference& row) { return row.own.sat; };
    if (!std::ranges::is_sorted(m_rows, {}, satellite))
        std::ranges::sort(m_rows, {}, satellite);
    return m_rows;
}

SingleDifference DoubleDifferencer::Reduce(const SDSatellite& satellite,
                                           const Observable& observable) const
{
    const Combination combination = observable.Of(satellite);
    const double k = combination.ionoFactor;
    const SatModel model = m_troposphere == TroposphereSource::SurfaceWeather
                               ? ComputeSatModel(k, satellite, m_stations)
                           : m_troposphere == TroposphereSource::Gpt
                               ? ComputeSatModelGpt(m_mode, k, satellite, m_stations)
                               : ComputeSatModelGmf(m_mode, k, satellite, m_stations);
    const double modelled = model.value - m_data.AntennaCorrection(combination, model);
    return {satellite.sat, combination, model, combination.Metres(satellite) - modelled};
}

AmbIdx DoubleDifferencer::FindRecords(int sat, int epochIndex) const
{
    return {sat, m_recordIndex.Find(sat, epochIndex),
            m_mode == ModeLc ? m_wideLaneIndex.Find(sat, epochIndex) : -1,
            SatSys(sat) == SystemGlonass ? m_parameterIndex.Find(sat, epochIndex) : -1};
}

void DoubleDifferencer::RemoveKnownParts(const AmbIdx& records, int frequency,
                                         DoubleDifference& row) const
{
    const Combination &own = row.own.combination, &reference = row.reference->combination;
    row.reduced = row.own.reduced - row.reference->reduced;
    row.cycle = own.wavelength;
    if (row.slot == SlotGlonass) {
        const auto& [n1, n2] = m_data.ambiguities[records.parameterIndex].referenceAmbiguity;
        row.reduced -=
            (reference.a * n1 + reference.b * n2) * (own.wavelength - reference.wavelength);
        row.megahertz = (own.frequency - reference.frequency) / 1e6;
        row.reduced -= row.megahertz * m_biasRate[frequency];
    }
    if (m_mode == ModeLc) {
        // a·N1 + b·N2 = (a + b)·N1 - b·Nw, with the wide lane Nw = N1 - N2
        row.reduced += own.b * own.wavelength * m_wideLanes[records.wideLaneIndex].value[0];
        row.cycle = (own.a + own.b) * own.wavelength;
    }
}

} // namespace mostrane
