#pragma once

#include "coordinates/CoordinateRecords.h"
#include "drone/DjiFlightRecords.h"
#include "drone/DjiPhotoCoordinateRecords.h"
#include "drone/EpochTimes.h"

#include <optional>
#include <span>

namespace JqAlgorithm {

/// From the `DjiPosQuality` of the two epochs around an exposure.
JqDomain::PpkSolutionClass ClassifySolution(int qualityLeft, int qualityRight);

struct ExposurePoint {
    JqDomain::UCoordinatePoint geodetic; ///< of the camera, on WGS84
    JqDomain::PpkSolutionClass solution;
};

/// Finds where the camera was: the antenna's position, interpolated linearly, plus the offsets of
/// the MRK line. The epochs ascend in time and must outlive the object.
class ExposureTrajectory {
public:
    explicit ExposureTrajectory(std::span<const JqDomain::DjiPosEpoch> epochs);

    /// Nothing before the first epoch, after the last, or in a hole.
    std::optional<ExposurePoint> Locate(const JqDomain::DjiMrkExposure& exposure) const;

private:
    std::span<const JqDomain::DjiPosEpoch> m_epochs;
    EpochTimes m_times;
};

} // namespace JqAlgorithm
