#pragma once

#include "gnss/TrajectoryRecords.h"

#include <functional>
#include <string>
#include <vector>

namespace JqIO::Gnss {

/// One line of such a file: date, time, X, Y, Z, status, satellites, and what else follows. Throws
/// the user's message when it is damaged.
JqDomain::Gnss::TrajectoryEpoch ParseTrajectoryLine(std::string_view line);

/// The epochs of a kinematic solution file (UTF-8 path), in file order and possibly none. Throws
/// the user's message at the first bad line, and when `canceled` (may be empty) says so.
std::vector<JqDomain::Gnss::TrajectoryEpoch>
ReadPpkTrajectory(const std::string& path, const std::function<bool()>& canceled = {});

} // namespace JqIO::Gnss
