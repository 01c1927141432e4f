#pragma once

#include "stages/StaticSolve.h"
#include "stages/Tuning.h"

#include <functional>

// By how much the phases of two receivers changed between two epochs, apart from whole cycles.
// While both stand still that is next to nothing, whatever slipped or began anew in between.

namespace mostrane {

/// One carrier of one satellite, rover minus base and observed minus modelled.
struct PhaseAtRest {
    int sat = 0;
    int carrier = 0;
    int slot = 0;
    double phase = 0; // metres
    double range = 0;
    double wavelength = 0;
    double weight = 0; // 1 at the zenith
    XYZPosition partials{};
};
using PhasesAtRest = std::vector<PhaseAtRest>;

/// Reads epochs as if the rover stood at one place. GLONASS is left out: its wavelengths differ, so
/// that no difference of two satellites is made of whole cycles.
class RestReader {
public:
    RestReader(const SolveData& data, const XYZPosition& rover);

    PhasesAtRest Read(const SDObsData& epoch) const;

private:
    const SolveData& m_data;
    StationPair m_stations;
    std::array<Observable, 2> m_observables;
};

/// The phases as they would be if they had been read for a place some metres away.
PhasesAtRest SeenFrom(PhasesAtRest phases, const XYZPosition& place);

class PhaseChanges {
public:
    PhaseChanges(const PhasesAtRest& before, const PhasesAtRest& now);
    /// Since the rover stood at the place for which an epoch was read.
    explicit PhaseChanges(const PhasesAtRest& now);

    std::size_t Count() const { return m_changes.size(); }
    bool AreEnough() const { return Count() >= tuning::FewestChanges; }

    /// How far the phases are from whole cycles (rms, in metres). The worst quarter counts only as
    /// far as a motion explains it: receivers may slip by half a cycle, but of a change in height
    /// perhaps one low satellite tells.
    double Unrest() const;
    /// How unlikely they all are at rest, as a logarithm. Where errors are the rule rather than
    /// noise, one phase that is far off says little more than one that is somewhat off.
    double Misfit(double noise) const;

    /// How far the rover went against the base, to some metres. Zero when the satellites leave that
    /// open.
    XYZPosition WayByRanges() const;
    /// The two likeliest ways to the centimetre, when one is expected that is good to a metre.
    /// Nothing when no integers are found.
    std::vector<XYZPosition> Ways(const XYZPosition& expected) const;

private:
    /// Against the satellite with which the others of its carrier agree best.
    struct Change {
        double phase = 0;
        double range = 0;
        double wavelength = 0;
        double weight = 0;
        XYZPosition partials{};
    };

    void AddDifferences(const std::vector<Change>& carrier);
    /// The mean square that a small motion explains, cautiously.
    double ExplainedByMotion() const;
    XYZPosition Adjust(std::function<double(const Change&)> metresOf) const;

    std::vector<Change> m_changes;
};

} // namespace mostrane
