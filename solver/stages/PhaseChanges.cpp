#include "stages/PhaseChanges.h"

#include "foundation/SolverNumbers.h"
#include "stages/Lambda.h"

#include <numeric>

namespace mostrane {
namespace {

using kerv::dMatrix;

constexpr double PhaseNoise = 0.003; // at the zenith, of a change between two epochs
constexpr double PlaceNoise = 1;     // of places that the ranges of some minutes give

/// std::remainder, which takes five times as long.
double BesideWholeCycles(double metres, double wavelength)
{
    return metres - wavelength * std::rint(metres / wavelength);
}

/// Not for NaN either.
bool IsSound(double metres)
{
    constexpr double BeyondAnyOrbit = 1e9;
    return std::abs(metres) < BeyondAnyOrbit;
}

XYZPosition VectorOf(const dMatrix& column)
{
    return {column(0, 0), column(1, 0), column(2, 0)};
}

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

PhasesAtRest SeenFrom(PhasesAtRest phases, const XYZPosition& place)
{
    for (PhaseAtRest& phase : phases)
        phase.phase -= phase.partials.Dot(place);
    return phases;
}

PhaseChanges::PhaseChanges(const PhasesAtRest& before, const PhasesAtRest& now)
{
    std::array<std::vector<Change>, 2 * ReferenceSlotCount> carriers;
    for (const PhaseAtRest& phase : now) {
        const auto same = std::ranges::find_if(before, [&](const PhaseAtRest& earlier) {
            return earlier.sat == phase.sat && earlier.carrier == phase.carrier;
        });
        if (same == before.end())
            continue;
        const Change change{phase.phase - same->phase, phase.range - same->range, phase.wavelength,
                            phase.weight, phase.partials};
        if (IsSound(change.phase) && IsSound(change.range) && change.weight > 0)
            carriers[2 * phase.slot + phase.carrier].push_back(change);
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
    const double calmer =
        std::reduce(squares.begin(), squares.begin() + std::ptrdiff_t(counted)) / double(counted);
    return std::sqrt(std::max(calmer, ExplainedByMotion()));
}

double PhaseChanges::Misfit(double noise) const
{
    double sum = 0;
    for (const Change& change : m_changes)
        sum += std::log1p(Square(BesideWholeCycles(change.phase, change.wavelength) / noise) *
                          change.weight);
    return sum;
}

double PhaseChanges::ExplainedByMotion() const
{
    const XYZPosition way = Adjust([](const Change& change) {
        const double metres = BesideWholeCycles(change.phase, change.wavelength);
        const bool isHalfCycle = std::abs(metres) > 0.4 * change.wavelength;
        return isHalfCycle ? BesideWholeCycles(metres, change.wavelength / 2) : metres;
    });
    double sum = 0;
    for (const Change& change : m_changes)
        sum += Square(change.partials.Dot(way)) * change.weight;
    // Chance spreads three values more widely than many: it must not reach the limit for moves.
    constexpr double Directions = 3, Caution = 2;
    return sum / Directions / Square(Caution);
}

XYZPosition PhaseChanges::WayByRanges() const
{
    return Adjust([](const Change& change) { return change.range; });
}

std::vector<XYZPosition> PhaseChanges::Ways(const XYZPosition& expected) const
{
    const std::size_t count = m_changes.size();
    dMatrix cycles(count, 1), Q(count, count);
    for (std::size_t i = 0; i < count; ++i) {
        const Change& change = m_changes[i];
        cycles(i, 0) = (change.phase - change.partials.Dot(expected)) / change.wavelength;
        for (std::size_t j = 0; j < count; ++j) {
            const double noise = i == j ? Square(PhaseNoise) / change.weight : 0;
            Q(i, j) = (change.partials.Dot(m_changes[j].partials) * Square(PlaceNoise) + noise) /
                      (change.wavelength * m_changes[j].wavelength);
        }
    }
    const auto whole = LambdaSolve(cycles, Q);
    if (!whole)
        return {};
    const auto wayWith = [&](const dMatrix& integers) {
        return Adjust([&, i = std::size_t(0)](const Change& change) mutable {
            return change.phase - change.wavelength * integers(i++, 0);
        });
    };
    return {wayWith(whole->best), wayWith(whole->second)};
}

XYZPosition PhaseChanges::Adjust(std::function<double(const Change&)> metresOf) const
{
    dMatrix normal(3, 3), right(3, 1);
    for (const Change& change : m_changes) {
        const double metres = metresOf(change);
        for (int i = 0; i < 3; ++i) {
            const double weighted = change.weight * change.partials[i];
            right(i, 0) += weighted * metres;
            for (int j = 0; j < 3; ++j)
                normal(i, j) += weighted * change.partials[j];
        }
    }
    try {
        const XYZPosition way = VectorOf(Inverse(normal) * right);
        return IsSound(way.Length()) ? way : XYZPosition();
    } catch (const kerv::matrix_error&) {
        return {};
    }
}

} // namespace mostrane
