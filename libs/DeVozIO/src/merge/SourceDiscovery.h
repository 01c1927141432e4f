#pragma once

#include "merge/PointCloudMergeRecords.h"

namespace DeVozIO {

/// Gives every SBET file to one cloud, by the words and numbers that their names share, else by GPS
/// time. Never throws.
JqDomain::PointCloudMergeDiscoveryResult
DiscoverMergeSources(const JqDomain::PointCloudMergeDiscoveryRequest& request);

} // namespace DeVozIO
