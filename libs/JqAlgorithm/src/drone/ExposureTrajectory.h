#pragma once

#include "coordinates/CoordinateRecords.h"
#include "drone/DjiFlightRecords.h"
#include "drone/DjiPhotoCoordinateRecords.h"

#include <optional>
#include <span>

namespace JqAlgorithm {

/// The longest interval that may be interpolated: 1.5 times the median interval of these
/// ascending times, plus 5 ms. Repeated times don't count; 0 without any interval.
double MaximumEpochGap(std::span<const double> times);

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
    std::vector<double> m_times;
    double m_maximumGap = 0;
};

} // namespace JqAlgorithm
