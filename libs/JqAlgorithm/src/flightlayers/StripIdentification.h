#pragma once

#include "flightlayers/FlightLayerRecords.h"
#include "pointcloud/PointCloudPackageRecords.h"
#include "trajectory/TrackMotion.h"

namespace JqAlgorithm {

/// The straight lines of at least 100 m along the main axis of what was flown above `ground`, by
/// their start: the way there may be longer than all of them. No segment is empty. Throws when
/// there are fewer than two.
std::vector<JqDomain::FlightLayerStrip> IdentifyTrajectoryStrips(const std::vector<Track>& segments,
                                                                 const JqDomain::MapExtent& ground);

/// The index of the strip whose closed time window holds the time, or -1.
int FindStripByTime(double time, const std::vector<JqDomain::FlightLayerStrip>& strips);

/// The same for a point on the ground: where two drones flew at once, the nearer one's.
int FindStripOfPoint(double time, EastNorth place,
                     const std::vector<JqDomain::FlightLayerStrip>& strips,
                     const std::vector<Track>& segments);

/// A cloud's time on the scale of the trajectories, in the week nearest to `reference`.
double UnwrapGpsTime(double time, double reference);

/// Whether the tracks count UTC, as some programs write them, though the cloud has GPS time: then
/// its points lie around a later place of the drone.
bool AreInUtc(const std::vector<Track>& segments,
              const std::vector<JqDomain::PointCloudPackagePoint>& cloud);

} // namespace JqAlgorithm
