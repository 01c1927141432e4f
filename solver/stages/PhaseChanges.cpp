#include "stages/PhaseChanges.h"

#include "foundation/SolverNumbers.h"
#include "stages/Lambda.h"

#include <numeric>

namespace mostrane {
namespace {

using kerv::dMatrix;

/// At the zenith, of a change between two epochs.
constexpr double RangeNoise = 0.5, PhaseNoise = 0.003;

/// std::remainder, which takes five times as long.
double BesideWholeCycles(double metres, double wavelength)
{
    return metres - wavelength * std::rint(metres / wavelength);
}

/// Least squares of the rover's way.
struct WayAdjustment {
    /// From the partials and weights of the changes. Throws kerv::matrix_error.
    explicit WayAdjustment(const auto& changes) : partials(changes.size(), 3)
    {
        dMatrix weighted(changes.size(), 3);
        for (std::size_t i = 0; i < changes.size(); ++i) {
            for (int axis = 0; axis < 3; ++axis) {
                partials(i, axis) = changes[i].partials[axis];
                weighted(i, axis) = changes[i].partials[axis] * changes[i].weight;
            }
        }
        cofactors = Inverse(weighted.Transposed() * partials);
        solver = cofactors * weighted.Transposed();
    }

    XYZPosition Solve(const dMatrix& metres) const
    {
        const dMatrix way = solver * metres;
        return {way(0, 0), way(1, 0), way(2, 0)};
    }

    dMatrix partials, cofactors, solver;
};

PhasesAtRest Ideal(PhasesAtRest phases)
{
    for (PhaseAtRest& phase : phases)
        phase.phase = phase.range = 0;
    return phases;
}

} // namespace

RestReader::RestReader(const SolveData& data, const XYZPosition& rover)
    : m_data(data), m_stations(rover, data.basePosition, data.atmosphere),
      m_observables{Observable(data.config, ModeL1), Observable(data.config, ModeL2)}
{
}

PhasesAtRest RestReader::Read(const SDObsData& epoch) const
{
    PhasesAtRest phases;
    for (const SDSatellite& satellite : epoch.satellites()) {
        const int slot = m_observables[0].SlotOf(satellite.sat);
        if (slot == SlotGlonass)
            continue;
        const SatModel model = ComputeSatModel(0, satellite, m_stations);
        for (const int carrier : {0, 1}) {
            if (satellite.phase[carrier] == 0)
                continue;
            const Combination combination = m_observables[carrier].Of(satellite);
            const double modelled = model.value - m_data.AntennaCorrection(combination, model);
            phases.push_back({.sat = satellite.sat,
                              .carrier = carrier,
                              .slot = slot,
                              .phase = combination.Metres(satellite) - modelled,
                              .range = satellite.code[carrier] - modelled,
                              .wavelength = combination.wavelength,
                              .weight = model.sinRoverElevation,
                              .partials = model.lineOfSight});
        }
    }
    return phases;
}

PhaseChanges::PhaseChanges(const PhasesAtRest& before, const PhasesAtRest& now)
{
    std::array<std::vector<Change>, 2 * ReferenceSlotCount> carriers;
    for (const PhaseAtRest& phase : now) {
        const auto same = std::ranges::find_if(before, [&](const PhaseAtRest& earlier) {
            return earlier.sat == phase.sat && earlier.carrier == phase.carrier;
        });
        if (same != before.end())
            carriers[2 * phase.slot + phase.carrier].push_back(
                {phase.phase - same->phase, phase.range - same->range, phase.wavelength,
                 phase.weight, phase.partials});
    }
    for (const std::vector<Change>& carrier : carriers) {
        if (carrier.size() > 1)
            AddDifferences(carrier);
    }
}

PhaseChanges::PhaseChanges(const PhasesAtRest& now) : PhaseChanges(Ideal(now), now) {}

void PhaseChanges::AddDifferences(const std::vector<Change>& carrier)
{
    const auto disagreement = [&](const Change& reference) {
        double sum = 0;
        for (const Change& change : carrier)
            sum += std::abs(BesideWholeCycles(change.phase - reference.phase, change.wavelength));
        return sum;
    };
    const Change& reference = *std::ranges::min_element(carrier, {}, disagreement);
    for (const Change& change : carrier) {
        if (&change != &reference)
            m_changes.push_back({change.phase - reference.phase, change.range - reference.range,
                                 change.wavelength, 1 / (1 / change.weight + 1 / reference.weight),
                                 change.partials - reference.partials});
    }
}

double PhaseChanges::Unrest() const
{
    std::vector<double> squares;
    for (const Change& change : m_changes)
        squares.push_back(Square(BesideWholeCycles(change.phase, change.wavelength)) *
                          change.weight);
    const std::size_t counted = squares.size() - squares.size() / 4;
    std::ranges::nth_element(squares, squares.begin() + std::ptrdiff_t(counted) - 1);
    return std::sqrt(std::reduce(squares.begin(), squares.begin() + std::ptrdiff_t(counted)) /
                     double(counted));
}

XYZPosition PhaseChanges::WayByRanges() const
{
    try {
        return WayAdjustment(m_changes).Solve(Column(&Change::range));
    } catch (const kerv::matrix_error&) {
        return {};
    }
}

XYZPosition PhaseChanges::Way() const
{
    try {
        const WayAdjustment way(m_changes);
        const dMatrix expected = way.partials * (way.solver * Column(&Change::range));
        dMatrix phases = Column(&Change::phase), cycles = phases - expected;
        dMatrix Q = way.partials * way.cofactors * way.partials.Transposed() * Square(RangeNoise);
        for (std::size_t i = 0; i < m_changes.size(); ++i) {
            cycles(i, 0) /= m_changes[i].wavelength;
            Q(i, i) += Square(PhaseNoise) / m_changes[i].weight;
            for (std::size_t j = 0; j < m_changes.size(); ++j)
                Q(i, j) /= m_changes[i].wavelength * m_changes[j].wavelength;
        }
        const auto whole = LambdaSolve(cycles, Q);
        if (!whole)
            return WayByRanges();
        for (std::size_t i = 0; i < m_changes.size(); ++i)
            phases(i, 0) -= m_changes[i].wavelength * whole->best(i, 0);
        return way.Solve(phases);
    } catch (const kerv::matrix_error&) {
        return {};
    }
}

dMatrix PhaseChanges::Column(double Change::*member) const
{
    dMatrix column(m_changes.size(), 1);
    for (std::size_t i = 0; i < m_changes.size(); ++i)
        column(i, 0) = m_changes[i].*member;
    return column;
}

} // namespace mostrane
