#include "stages/CarrierDifferences.h"
#include "stages/Tuning.h"

namespace mostrane {
namespace {

/// Per carrier; 0 for one that is not screened.
using Cycles = std::array<double, 2>;

bool IsNearWhole(double cycles, double tolerance)
{
    constexpr double BeyondAnyCounter = 1e11; // every double this large looks whole
    return std::abs(cycles) < BeyondAnyCounter && std::abs(cycles - std::round(cycles)) < tolerance;
}

bool IsCleanSlip(const Cycles& jump, double threshold)
{
    return IsNearWhole(jump[0], threshold) && IsNearWhole(jump[1], threshold) &&
           (std::round(jump[0]) != 0 || std::round(jump[1]) != 0);
}

/// The whole cycles that explain a jump, if any do.
std::optional<Cycles> RepairOf(const Cycles& jump, double threshold)
{
    Cycles repair{};
    for (const int carrier : {0, 1}) {
        if (std::abs(jump[carrier]) <= threshold)
            continue;
        repair[carrier] = std::round(jump[carrier]);
        if (repair[carrier] == 0 || !IsNearWhole(jump[carrier], tuning::RepairTolerance))
            return {};
    }
    return repair;
}

/// Follows the double differences of one satellite through the epochs, pass after pass, until its
/// noise, and with it the size of jump that counts as a slip, no longer changes.
class SatelliteScreen {
public:
    SatelliteScreen(int sat, const SolveConfig& config, SDObsDataList& epochs)
        : m_sat(sat), m_config(config), m_epochs(epochs)
    {
    }

    /// Empty while the noise has not settled.
    const std::vector<AmbiguityPara>& Arcs() const { return m_arcs; }

    void Screen(const CarrierDifference& difference, std::span<const int> carriers, int index,
                StaticPeriod& period)
    {
        if (m_settled)
            return;
        const bool continues = m_arc.lastEpoch >= 0;
        Cycles value{}, jump{};
        for (const int carrier : carriers) {
            value[carrier] = difference.metres[carrier] / difference.wavelength[carrier];
            jump[carrier] = continues ? value[carrier] - m_lastValue[carrier] : 0;
        }
        const auto repair = Judge(jump, index, difference.reference, period);
        if (!repair)
            return Reject(index);

        if (m_arc.firstEpoch < 0) {
            m_arc.firstEpoch = index;
            jump = {};
        }
        m_arc.lastEpoch = index;
        m_lastValue = value;
        for (const int carrier : carriers) {
            CountNoise(jump[carrier] - (*repair)[carrier]);
            m_correction[carrier] += (*repair)[carrier];
        }
        if (m_correction != Cycles{})
            Correct(m_epochs[index][m_sat]);
    }

    /// Also at the end of a period, since the next has another reference.
    void CloseArc()
    {
        const int length = m_arc.lastEpoch - m_arc.firstEpoch + 1;
        if (m_arc.firstEpoch >= 0 && length >= std::max(m_config.minPeriodEpochs, 1)) {
            m_arc.satellite = m_sat;
            m_passArcs.push_back(m_arc);
        }
        m_arc = {};
        m_run = m_missing = 0;
    }

    /// Returns whether the satellite needs no further pass.
    bool EndPass()
    {
        if (m_settled)
            return true;
        const double sigma = m_samples > 0 ? std::sqrt(m_squares / m_samples) : m_sigma;
        m_settled = std::abs(m_config.outlierFactor * (sigma - m_sigma)) < tuning::SettledThreshold;
        if (m_settled)
            m_arcs = m_passArcs;
        m_passArcs.clear();
        m_sigma = sigma;
        m_squares = m_samples = 0;
        m_correction = {};
        return m_settled;
    }

private:
    /// The whole cycles to take off from this epoch on, or nothing to reject the epoch. Closes the
    /// arc when a new one has to start here.
    std::optional<Cycles> Judge(const Cycles& jump, int index, int reference, StaticPeriod& period)
    {
        const int last = m_arc.lastEpoch;
        const int skipped = last >= 0 ? index - last - 1 : 0;
        if (skipped > 0)
            m_run = 0;
        const double threshold =
            std::max(tuning::LeastSlipThreshold,
                     std::min(m_config.outlierFactor * m_sigma, m_config.slipCeiling));
        if (std::abs(jump[0]) <= threshold && std::abs(jump[1]) <= threshold) {
            ++m_run;
            m_missing = 0;
            return Cycles{};
        }

        const Epoch& time = m_epochs[index].epoch;
        period.tdResiduals.Add(m_sat, reference, time, index, last, last, jump[0], jump[1]);
        const int shortestArc = m_config.minPeriodEpochs;
        if (!IsCleanSlip(jump, threshold) && m_run > 0 && m_run < shortestArc)
            return Restart(index, m_run);
        const int missing = m_missing + skipped;
        const double gap = skipped > 0 ? Epoch::DiffSeconds(time, m_epochs[last].epoch) : 0;
        if (missing >= shortestArc || (missing > tuning::LongGapEpochs && gap > tuning::LongGap))
            return Restart(index, missing);

        m_run = 0;
        const auto repair = RepairOf(jump, threshold);
        if (repair)
            m_missing = missing + 1;
        return repair;
    }

    /// Gives up the `doubtful` epochs before this one and ends the arc ahead of them.
    Cycles Restart(int index, int doubtful)
    {
        for (int earlier = index - doubtful; earlier < index; ++earlier)
            Reject(earlier);
        m_arc.lastEpoch = index - doubtful - 1;
        CloseArc();
        m_run = 1;
        return {};
    }

    void Reject(int index) { m_epochs[index][m_sat].usable = false; }

    void Correct(SDSatellite& satellite) const
    {
        for (int carrier = 0; carrier < CarrierCount; ++carrier)
            satellite.phase[carrier] -= m_correction[carrier];
    }

    void CountNoise(double cycles)
    {
        m_squares += Square(cycles);
        m_samples += std::abs(cycles) > 1e-12;
    }

    int m_sat;
    const SolveConfig& m_config;
    SDObsDataList& m_epochs;

    double m_sigma = 1; // of the jumps between epochs in the pass before
    bool m_settled = false;
    std::vector<AmbiguityPara> m_arcs;

    // Of the pass under way.
    std::vector<AmbiguityPara> m_passArcs;
    double m_squares = 0;
    int m_samples = 0;
    Cycles m_correction{}; // the sum of its repairs

    AmbiguityPara m_arc;  // the open one
    Cycles m_lastValue{}; // at its last epoch, before the repair
    int m_run = 0;        // epochs in a row without a jump
    int m_missing = 0;    // epochs skipped or repaired since the last such epoch
};

/// Returns whether every satellite has settled.
bool ScreenOnce(StaticSolve& solver, std::vector<SatelliteScreen>& screens)
{
    CarrierDifferences differences(solver, solver.ScreenedMode(), solver.roverPosition);
    for (StaticPeriod& period : solver.periods) {
        for (int index = period.firstEpoch; index <= period.lastEpoch && !solver.IsStopped();
             ++index) {
            for (const CarrierDifference& difference :
                 differences.Form(solver.epochs[index], period))
                screens[difference.sat].Screen(difference, differences.Carriers(), index, period);
        }
        for (SatelliteScreen& screen : screens)
            screen.CloseArc();
    }
    bool settled = true;
    for (SatelliteScreen& screen : screens)
        settled &= screen.EndPass();
    return settled;
}

} // namespace

void StaticSolve::DetectCycleSlips()
{
    std::vector<SatelliteScreen> screens;
    for (int sat = 0; sat <= MaxSatellite; ++sat)
        screens.emplace_back(sat, config, epochs);
    for (int pass = 0; pass < tuning::MostPasses; ++pass) {
        if (ScreenOnce(*this, screens))
            break;
    }

    ambiguities.clear();
    for (const SatelliteScreen& screen : screens)
        std::ranges::copy(screen.Arcs(), std::back_inserter(ambiguities));
    ambiguities.Sort();
    for (StaticPeriod& period : periods) {
        for (PeriodSatList& satellites : period.satLists) {
            for (PeriodSatInfo& info : satellites)
                info.slipEvents = period.tdResiduals.Find(info.sat).count();
        }
    }
}

} // namespace mostrane
