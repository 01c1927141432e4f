#include "stages/PhaseJumps.h"

#include "foundation/GNSSTime.h"
#include "stages/PointPosition.h"

#include <utility>

namespace mostrane {
namespace {

/// In metres. Of the jumps that the difference of two bands hides, Lc shows 0.107 at least (one
/// cycle on each of two BDS bands); its noise stays below 0.04.
constexpr double LeastJump = 0.08;
/// Beyond it the air may have changed by more, and a receiver that was off has new phases.
constexpr double LongestStep = 60;
/// The phases carry a position on, and its error with it; in this time by less than a millimetre.
constexpr double PositionLasts = 60;

} // namespace

PhaseJumps::PhaseJumps(std::span<const EpochObs_t> firstEpochs, SolveConfig config)
    : m_config(config), m_selection(SelectSignals(firstEpochs, firstEpochs, m_config).rover),
      m_observables{Observable(m_config, ModeL1), Observable(m_config, ModeL2),
                    Observable(m_config, ModeLc)}
{
}

PhaseJumps::Place::Place(const XYZPosition& fromRanges, const Epoch& when)
    : position(fromRanges), time(when), up(LocalFrame(position.ToBLH()).up),
      air(time, position.ToBLH())
{
}

/// Less the satellite's clock.
double PhaseJumps::Place::RangeTo(const SatelliteMotion& satellite) const
{
    const XYZPosition sent = satellite.position - satellite.velocity * satellite.clock;
    const XYZPosition sight = sent - position;
    const double distance = sight.Length();
    return RangeModel(position, sent, distance) - SpeedOfLight * satellite.clock +
           air.GmfTropoDelay(up.Dot(sight) / distance).delay;
}

std::vector<int> PhaseJumps::Next(const EpochObs_t& epoch)
{
    const std::vector<Arrival> before = std::exchange(m_before, Read(epoch));
    const Epoch time = EpochFromTimeStamp(epoch.time), timeBefore = std::exchange(m_time, time);
    if (!m_place || std::abs(Epoch::DiffSeconds(time, m_place->time)) > PositionLasts) {
        const auto position = PointPosition({&epoch, 1}, m_config);
        m_place = position ? std::optional<Place>({*position, time}) : std::nullopt;
    }
    if (!m_place || std::abs(Epoch::DiffSeconds(time, timeBefore)) > LongestStep)
        return {};

    std::vector<Step> steps;
    for (const Arrival& now : m_before) {
        const auto same = std::ranges::find(before, now.signals.sat,
                                            [](const Arrival& a) { return a.signals.sat; });
        if (same == before.end())
            continue;
        if (const auto step = StepBetween(*same, now))
            steps.push_back(*step);
    }
    if (const auto motion = CommonMotion(steps))
        m_place->position = m_place->position + *motion;
    else
        m_place.reset();
    std::vector<int> jumped;
    for (const Step& step : steps)
        if (!step.agrees)
            jumped.push_back(step.sat);
    return jumped;
}

std::vector<PhaseJumps::Arrival> PhaseJumps::Read(const EpochObs_t& epoch)
{
    ExtractEpochObservations(m_selection, epoch, m_measured);
    std::vector<Arrival> arrivals;
    for (const SatelliteSignals& signals : m_measured) {
        const auto code = std::ranges::find_if(signals.code, [](double c) { return c > 0; });
        if (code != signals.code.end() && SatSys(signals.sat) != SystemBds3)
            arrivals.push_back(
                {signals, EpochFromTimeStamp(epoch.time).MinusSeconds(*code / SpeedOfLight)});
    }
    return arrivals;
}

std::optional<PhaseJumps::Step> PhaseJumps::StepBetween(const Arrival& before, const Arrival& now)
{
    const int sat = now.signals.sat;
    // Both by one record: the next one's orbit lies decimetres beside it.
    const auto start = m_orbits.At(before.sent, sat, false, now.sent);
    const auto end = m_orbits.At(now.sent, sat, false, now.sent);
    if (!start || !end)
        return {};
    const auto both = [&](int carrier) {
        return before.signals.Has(carrier) && now.signals.Has(carrier);
    };
    if (!both(0) && !both(1))
        return {};
    struct {
        int sat, glonassChannel;
    } const sender{sat, end->glonassChannel};
    const Combination combination = m_observables[both(0) ? 2 * both(1) : 1].Of(sender);
    const auto cycles = [&](int carrier) {
        return now.signals.phase[carrier] - before.signals.phase[carrier];
    };
    const XYZPosition sight = m_place->position - end->position;
    return Step{.sat = sat,
                .toStation = sight * (1 / sight.Length()),
                .metres = (combination.a * cycles(0) + combination.b * cycles(1)) *
                              combination.wavelength -
                          (m_place->RangeTo(*end) - m_place->RangeTo(*start))};
}

/// Least squares of the receiver's motion and clock, without the steps that don't agree. Nothing
/// when fewer than five agree, or less than half: then none does.
std::optional<XYZPosition> PhaseJumps::CommonMotion(std::vector<Step>& steps)
{
    constexpr int Unknowns = 4;
    const auto rowOf = [](const Step& step) {
        const auto& [x, y, z] = step.toStation;
        return kerv::dMatrix(1, Unknowns, {x, y, z, 1});
    };
    const std::size_t fewest = std::max<std::size_t>(Unknowns + 1, steps.size() / 2 + 1);
    for (std::size_t agreeing = steps.size(); agreeing >= fewest; --agreeing) {
        kerv::dMatrix normal(Unknowns, Unknowns), right(Unknowns, 1);
        for (const Step& step : steps) {
            if (!step.agrees)
                continue;
            const kerv::dMatrix column = rowOf(step).Transposed();
            normal += column * rowOf(step);
            right += column * step.metres;
        }
        const kerv::dMatrix inverse = Inverse(normal), motion = inverse * right;
        const auto misfitOf = [&](const Step& step) {
            return std::abs(step.metres - (rowOf(step) * motion)(0, 0));
        };
        Step* worst = nullptr;
        double largest = 0, jump = 0;
        for (Step& step : steps) {
            const kerv::dMatrix row = rowOf(step);
            const double seen = std::max(1 - (row * inverse * row.Transposed())(0, 0), 1e-6);
            const double misfit = misfitOf(step);
            if (step.agrees && misfit / std::sqrt(seen) >= largest) {
                worst = &step;
                largest = misfit / std::sqrt(seen);
                jump = misfit / seen; // the fit takes the rest of it up
            }
        }
        if (jump < LeastJump) {
            for (Step& step : steps)
                step.agrees = misfitOf(step) < LeastJump;
            return XYZPosition(motion(0, 0), motion(1, 0), motion(2, 0));
        }
        worst->agrees = false;
    }
    // Four phases or less fit any motion.
    for (Step& step : steps)
        step.agrees = steps.size() <= Unknowns;
    return {};
}

} // namespace mostrane
