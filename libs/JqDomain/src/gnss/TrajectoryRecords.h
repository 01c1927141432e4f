#pragma once

namespace JqDomain::Gnss {

/// One epoch of a kinematic solution, as its file has it.
struct TrajectoryEpoch {
    double time = 0; // seconds since 1970 on the file's own time scale, to the millisecond
    int status = 0;  // 1 fixed, 2 float
    double x = 0;
    double y = 0;
    double z = 0;
};

} // namespace JqDomain::Gnss
