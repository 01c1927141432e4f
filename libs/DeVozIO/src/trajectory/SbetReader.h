#pragma once

#include "LasSpatialReference.h"
#include "jobs/Progress.h"
#include "trajectory/TrackMotion.h"

#include <memory>

class OGRCoordinateTransformation;

// SBET trajectories: records of 17 doubles, without a header. Failures are thrown with the user's
// text.
namespace DeVozIO {

/// From WGS 84 into a cloud's projected system. For one thread.
class SbetToCloudTransform {
public:
    explicit SbetToCloudTransform(const Las::SpatialReference& cloudSystem);

    /// In place; before, east and north hold longitude and latitude in radians.
    void ProjectTrackPoints(JqAlgorithm::Track& track) const;

private:
    std::shared_ptr<OGRCoordinateTransformation> m_transformation;
};

/// The times of the first and the last record.
std::pair<double, double> ReadSbetTimeRange(const std::string& path);

/// Start time and absolute path, the earliest first.
std::vector<std::pair<double, std::string>> SbetFilesByStart(const std::vector<std::string>& paths);

/// Thinned to `TrackSamplesPerSecond`, without records that lack a finite time or position.
JqAlgorithm::Track ReadSbetTrack(const std::string& path, const SbetToCloudTransform& transform,
                                 const JqShared::CancelCallback& canceled = {});

/// Needs at least one path.
JqAlgorithm::SourceTrajectory LoadSourceTrajectory(const std::vector<std::string>& paths,
                                                   const SbetToCloudTransform& transform,
                                                   const JqShared::CancelCallback& canceled = {});

} // namespace DeVozIO
