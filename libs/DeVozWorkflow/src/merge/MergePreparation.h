#pragma once

#include "jobs/Progress.h"
#include "merge/PointCloudMergeRecords.h"
#include "pointcloud/DirectLasLodStore.h"

#include <QString>

namespace DeVozWorkflow {

/// All that is known about a folder's flights. Each step needs the one before.
struct MergePreparation {
    bool success = false; // there are boundaries
    bool canceled = false;
    std::string message;
    std::vector<JqDomain::PointCloudMergeSource> sources;
    JqDomain::PointCloudMergeBoundaryModel model;
    std::shared_ptr<const DeVozIO::DirectLasLodStore>
        store; // null when the clouds don't fit into memory
    std::string storeError;
};

/// The clouds and trajectories in a folder and its sub-folders.
JqDomain::PointCloudMergeDiscoveryRequest FindFlightFiles(const QString& folder);

/// Matches clouds and trajectories, draws boundaries, and draws them again from the measured swaths
/// where that works. Passes over what earlier merges left among the clouds. A cancel is thrown.
MergePreparation PrepareMerge(JqDomain::PointCloudMergeDiscoveryRequest request,
                              const JqShared::ProgressCallback& progress,
                              const JqShared::CancelCallback& canceled);

} // namespace DeVozWorkflow
