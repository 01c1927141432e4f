#pragma once

#include "coordinates/CoordinateRecords.h"
#include "drone/DjiFlightRecords.h"
#include "drone/DjiPhotoCoordinateRecords.h"
#include "drone/EpochTimes.h"
#include "gnss/GnssValues.h"
#include "gnss/TrajectoryRecords.h"

namespace JqAlgorithm::Gnss {

/// GPS-scale seconds since 1970, like the times of a trajectory: no leap seconds lie between them.
double ExposureTime(const JqDomain::DjiMrkExposure& exposure);

/// From the `DjiPosQuality` of the two epochs around an exposure.
JqDomain::PpkSolutionClass ClassifySolution(int before, int after);

struct CameraFix {
    const char* fault = nullptr;       // why there is no position, for the user
    JqDomain::Gnss::Triple position{}; // geocentric
    JqDomain::Gnss::Triple geodetic{}; // on the trajectory's ellipsoid
    int status = 0;                    // 1 fixed or 2 float at both epochs, otherwise 0
    JqDomain::PpkSolutionClass solution{};
};

/// Finds where the camera was: the antenna's geocentric position, interpolated linearly, plus the
/// offsets of the MRK line. Immutable: threads may share it.
class CameraTrajectory {
public:
    CameraTrajectory(std::vector<JqDomain::Gnss::TrajectoryEpoch> epochs,
                     JqDomain::EllipsoidParameters ellipsoid);
    /// Of a POS file, on WGS84. Its times may repeat.
    explicit CameraTrajectory(std::span<const JqDomain::DjiPosEpoch> epochs);

    /// There are epochs, and their times rise strictly.
    bool IsUsable() const;

    CameraFix Locate(const JqDomain::DjiMrkExposure& exposure) const;

private:
    std::vector<JqDomain::Gnss::TrajectoryEpoch> m_epochs;
    EpochTimes m_times;
    JqDomain::EllipsoidParameters m_ellipsoid;
};

} // namespace JqAlgorithm::Gnss
