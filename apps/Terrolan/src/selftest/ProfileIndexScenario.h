#pragma once

#include "pointcloud/DirectLasLodStore.h"
#include "selftest/SelfTestRun.h"

namespace Terrolan {

/// Stops the run unless the store's index gives the profile that a scan of its files gives, point
/// for point. `metrics`, when given, gets a line either way.
void CompareIndexedProfile(const DeVozIO::DirectLasLodStore& store,
                           JqDomain::PointCloudProfileRequest line, MetricsFile* metrics = nullptr);

/// Draws the line in the projected view, as its user would, and waits for the profile. False when
/// the time has run out.
bool ExtractProfileInWindow(const SelfTestRun& run, const JqDomain::PointCloudProfileRequest& line,
                            int limitMs);
/// Whether the chart has as many points as the band holds of all visible clouds.
bool ChartShowsWholeBand(const SelfTestRun& run);

} // namespace Terrolan
