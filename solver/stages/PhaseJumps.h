#pragma once

#include "foundation/GlobalTroposphere.h"
#include "foundation/SmoothOrbits.h"
#include "stages/FrequencyCombination.h"
#include "stages/SignalSelection.h"

namespace mostrane {

/// Finds satellites whose phase jumped from one epoch of a receiver to the next. The receiver may
/// move: what its motion and its clock do, all phases show alike. So a jump of the same length on
/// two bands is found too, which their difference hides.
class PhaseJumps {
public:
    /// The signals are chosen by the first epochs. The broadcast orbits must be stored.
    PhaseJumps(std::span<const EpochObs_t> firstEpochs, SolveConfig config);

    /// The satellites that jumped since the last epoch: all when too few agree to tell which.
    std::vector<int> Next(const EpochObs_t& epoch);

private:
    struct Arrival {
        SatelliteSignals signals;
        Epoch sent; // by the satellite's clock
    };
    /// Where the receiver is, and what it has above it.
    struct Place {
        Place(const XYZPosition& fromRanges, const Epoch& when);

        double RangeTo(const SatelliteMotion& satellite) const;

        XYZPosition position; // follows the phases
        Epoch time;           // when the ranges gave it
        XYZPosition up;
        GmfTroposphere air;
    };
    /// By how much a phase grew beyond what the satellite's own motion explains.
    struct Step {
        int sat = 0;
        XYZPosition toStation{}; // of length 1
        double metres = 0;
        bool agrees = true;
    };

    std::vector<Arrival> Read(const EpochObs_t& epoch);
    std::optional<Step> StepBetween(const Arrival& before, const Arrival& now);
    static std::optional<XYZPosition> CommonMotion(std::vector<Step>& steps);

    SolveConfig m_config;
    SignalSelection m_selection;
    std::array<Observable, 3> m_observables; // the carriers, and Lc where both are there
    SmoothOrbits m_orbits;
    std::vector<SatelliteSignals> m_measured;
    std::vector<Arrival> m_before;
    Epoch m_time;
    std::optional<Place> m_place;
};

} // namespace mostrane
