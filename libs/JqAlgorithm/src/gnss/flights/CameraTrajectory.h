#pragma once

#include "coordinates/CoordinateRecords.h"
#include "drone/DjiFlightRecords.h"
#include "drone/EpochTimes.h"
#include "gnss/GnssValues.h"
#include "gnss/TrajectoryRecords.h"

namespace JqAlgorithm::Gnss {

/// GPS-scale seconds since 1970, like the times of a trajectory: no leap seconds lie between them.
double ExposureTime(const JqDomain::DjiMrkExposure& exposure);

struct CameraFix {
    const char* fault = nullptr;       // why there is no position, for the user
    JqDomain::Gnss::Triple position{}; // geocentric
    int status = 0;                    // 1 fixed or 2 float at both epochs, otherwise 0
};

/// Finds where the camera was: the antenna's geocentric position, interpolated linearly, plus the
/// offsets of the MRK line. Immutable: threads may share it.
class CameraTrajectory {
public:
    CameraTrajectory(std::vector<JqDomain::Gnss::TrajectoryEpoch> epochs,
                     JqDomain::EllipsoidParameters ellipsoid);

    /// There are epochs, and their times rise strictly. Only then may Locate be called.
    bool IsUsable() const;

    CameraFix Locate(const JqDomain::DjiMrkExposure& exposure) const;

private:
    std::vector<JqDomain::Gnss::TrajectoryEpoch> m_epochs;
    EpochTimes m_times;
    JqDomain::EllipsoidParameters m_ellipsoid;
};

} // namespace JqAlgorithm::Gnss
