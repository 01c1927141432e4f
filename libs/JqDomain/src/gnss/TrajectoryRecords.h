#pragma once

#include <string>
#include <vector>

namespace JqDomain::Gnss {

/// One epoch of a kinematic solution, as its file has it.
struct TrajectoryEpoch {
    double time = 0; // seconds since 1970 on the file's own time scale, to the millisecond
    int status = 0;  // 1 fixed, 2 float
    double x = 0;
    double y = 0;
    double z = 0;
};

/// A rover's way for display: x, y and z are north, east and height on the project's target plane.
struct PpkTrajectory {
    std::string taskId;
    std::string roverFileId;
    std::string roverFileName;
    std::vector<TrajectoryEpoch> epochs;
    std::string error; // why there are no epochs
};

} // namespace JqDomain::Gnss
