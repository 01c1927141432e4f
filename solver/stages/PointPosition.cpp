#include "stages/PointPosition.h"

#include "foundation/GNSSTime.h"
#include "foundation/Ionosphere.h"
#include "stages/FrequencyCombination.h"
#include "stages/SignalSelection.h"
#include "stages/Tuning.h"

namespace mostrane {
namespace {

struct Range {
    XYZPosition satellite;
    double metres = 0; // freed of the satellite's clock
    double ionoFactor = 0;
    double trust = 1;
    // Follow the position.
    double misfit = 0; // measured minus computed
    XYZPosition toStation{};
    double elevationWeight = 1;
};

/// The ranges that share one receiver clock: of one system at one epoch.
struct RangeGroup {
    double secondOfWeek = 0;
    std::vector<Range> ranges;
};

double TrustIn(int systemSlot)
{
    return systemSlot == SlotBds || systemSlot == SlotGlonass ? tuning::ForeignClockTrust : 1;
}

std::vector<RangeGroup> CollectRanges(std::span<const EpochObs_t> epochs, SolveConfig config,
                                      int mode)
{
    const SignalSelection selection = SelectSignals(epochs, epochs, config).rover;
    const Observable observable(config, mode);
    SatelliteOptions options;
    std::ranges::transform(config.useSystem, options.systemEnabled.begin(),
                           [](int use) { return use == 1; });

    std::vector<RangeGroup> groups;
    std::vector<SatelliteSignals> measured;
    ZDObsData epoch;
    for (const EpochObs_t& observed : epochs) {
        ExtractEpochObservations(selection, observed, measured);
        epoch.SetObservations(EpochFromTimeStamp(observed.time), measured);
        epoch.ComputeSatellites({}, options); // only the orbits: the place isn't known yet
        std::array<RangeGroup, SlotBds3> bySystem;
        for (const ZDSatellite& satellite : epoch.satellites()) {
            const int system = SystemSlot(satellite.sat);
            const Combination combination = observable.Of(satellite);
            const auto [first, second] = satellite.code;
            if (system >= SlotBds3 || satellite.geometricRange == 0 || first == 0 ||
                (mode == ModeLc && second == 0))
                continue;
            bySystem[system].ranges.push_back({.satellite = satellite.satPosition,
                                               .metres = second +
                                                         (first - second) * combination.firstShare +
                                                         satellite.satClock * SpeedOfLight,
                                               .ionoFactor = combination.ionoFactor,
                                               .trust = TrustIn(system)});
        }
        for (RangeGroup& group : bySystem) {
            group.secondOfWeek = epoch.epoch.ToWeekSecond().second;
            if (group.ranges.size() > 1)
                groups.push_back(std::move(group));
        }
    }
    return groups;
}

/// Least squares from the Earth's centre outward, in which a damaged range soon counts little.
class PointAdjustment {
public:
    PointAdjustment(std::vector<RangeGroup> groups, const Epoch& time)
        : m_groups(std::move(groups)), m_time(time)
    {
    }

    std::optional<XYZPosition> Run()
    {
        constexpr int MaxRounds = 50;
        constexpr double Settled = 0.01;
        try {
            for (int round = 0; round < MaxRounds && !m_groups.empty(); ++round) {
                const double step = Improve();
                if (!std::isfinite(step))
                    return {};
                if (step < Settled)
                    return IsPlausible() ? std::optional(m_position) : std::nullopt;
            }
        } catch (const kerv::matrix_error&) { // two or three satellites
        }
        return {};
    }

private:
    bool IsNearGround() const { return std::abs(m_position.Length() - 6.37e6) < 1e5; }

    bool IsPlausible() const
    {
        return IsNearGround() && m_scatter < tuning::LargestMisfit &&
               m_dilution < tuning::LargestDilution;
    }

    /// Returns the length of the step.
    double Improve()
    {
        Predict();
        kerv::dMatrix normal(3, 3), right(3, 1);
        double groups = 0;
        for (const RangeGroup& group : m_groups) {
            // The clock of the group leaves the equations as its weighted mean.
            double weights = 0, misfit = 0;
            XYZPosition direction{};
            const auto weightOf = [&](const Range& range) {
                return range.trust * range.elevationWeight /
                       (1 + Square(range.misfit / (tuning::HalfTrustedMisfit * m_scatter)));
            };
            for (const Range& range : group.ranges) {
                const double weight = weightOf(range);
                weights += weight;
                misfit += weight * range.misfit;
                direction = direction + range.toStation * weight;
            }
            if (weights <= 0)
                continue;
            ++groups;
            for (const Range& range : group.ranges) {
                const XYZPosition centred = range.toStation - direction * (1 / weights);
                const double weight = weightOf(range);
                for (int i = 0; i < 3; ++i) {
                    right(i, 0) += weight * centred[i] * (range.misfit - misfit / weights);
                    for (int j = 0; j < 3; ++j)
                        normal(i, j) += weight * centred[i] * centred[j];
                }
            }
        }
        const kerv::dMatrix inverse = Inverse(normal);
        m_dilution = std::sqrt(groups * (inverse(0, 0) + inverse(1, 1) + inverse(2, 2)));
        const kerv::dMatrix solved = inverse * right;
        const XYZPosition step(solved(0, 0), solved(1, 0), solved(2, 0));
        m_position = m_position + step;
        return step.Length();
    }

    /// Brings misfits, directions and weights to the present position.
    void Predict()
    {
        const BLHPosition geodetic(m_position);
        const LocalFrame frame(geodetic);
        const KlobucharParameters klobuchar = CurrentKlobucharParameters();
        const double zenithDelay = SaastamoinenZenithDelay(m_time, geodetic, tuning::UsualHumidity);
        const bool nearGround = IsNearGround();
        std::vector<double> sizes;
        for (RangeGroup& group : m_groups) {
            std::vector<double> misfits;
            for (Range& range : group.ranges) {
                const XYZPosition sight = m_position - range.satellite;
                const double distance = sight.Length();
                range.toStation = sight * (1 / distance);
                range.misfit =
                    range.metres - distance -
                    EarthRotationRate / SpeedOfLight *
                        (range.satellite.X * m_position.Y - range.satellite.Y * m_position.X);
                if (nearGround) {
                    const AzEl direction = frame.Direction(range.toStation * -1);
                    const double sine = std::max(std::sin(direction.elevation), tuning::LowestSine);
                    range.elevationWeight = Square(sine);
                    range.misfit -=
                        zenithDelay / sine + range.ionoFactor * KlobucharDelay(klobuchar, geodetic,
                                                                               group.secondOfWeek,
                                                                               direction);
                }
                misfits.push_back(range.misfit);
            }
            const double clock = Median(misfits);
            for (Range& range : group.ranges)
                sizes.push_back(std::abs(range.misfit -= clock));
        }
        m_scatter = std::max(Median(sizes), tuning::LeastMisfit);
    }

    std::vector<RangeGroup> m_groups;
    Epoch m_time;
    XYZPosition m_position;
    double m_scatter = tuning::LeastMisfit;
    double m_dilution = 0;
};

} // namespace

std::optional<XYZPosition> PointPosition(std::span<const EpochObs_t> epochs, SolveConfig config)
{
    if (epochs.empty())
        return {};
    const Epoch time = EpochFromTimeStamp(epochs.front().time);
    for (const int mode : {ModeLc, ModeL1}) {
        const auto position = PointAdjustment(CollectRanges(epochs, config, mode), time).Run();
        if (position)
            return position;
    }
    return {};
}

} // namespace mostrane
