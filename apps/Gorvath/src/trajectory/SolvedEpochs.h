#pragma once

#include "gnss/GnssValues.h"

#include <QString>

#include <vector>

namespace Gorvath {

/// What RTKLIB says of one epoch.
struct SolvedEpoch {
    static constexpr int Fixed = 1, Float = 2;

    double time = 0; // GPS time to the millisecond
    JqDomain::Gnss::Triple position{};
    int status = 0;
    int satellites = 0;
    JqDomain::Gnss::Triple sigmas{};
    double ratio = 0;

    bool IsFixed() const { return status == Fixed; }
};

/// In rising order of time, whichever way the file runs. A missing file has no epochs.
std::vector<SolvedEpoch> ReadSolvedEpochs(const QString& path);

/// Joins the solutions of the two directions of time. An epoch that both fixed to different
/// integers counts as float.
std::vector<SolvedEpoch> MergeDirections(const std::vector<SolvedEpoch>& forward,
                                         const std::vector<SolvedEpoch>& backward);

/// Of the epochs of one stay, the fixed ones that agree on its place; none unless most do. Under
/// trees the integers of single epochs are wrong by metres.
std::vector<SolvedEpoch> AgreeingFixes(std::vector<SolvedEpoch> epochs);

/// "trajectory.pos": date, time, X, Y, Z, status, satellites, three sigmas, ratio.
void WriteTrajectory(const QString& path, const std::vector<SolvedEpoch>& epochs);

} // namespace Gorvath
