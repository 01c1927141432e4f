#pragma once

#include "merge/PointCloudMergeService.h"

#include <memory>

namespace DeVozWorkflow {

/// One run of the strip merge; PointCloudMergeProcessor says what each operation does.
class PointCloudMergeWorkflow {
public:
    JqDomain::PointCloudMergeDiscoveryResult
    DiscoverSources(const JqDomain::PointCloudMergeDiscoveryRequest& request) const;
    JqDomain::PointCloudMergeBoundaryModel
    ComputeBoundaryModel(const std::vector<JqDomain::PointCloudMergeSource>& sources) const;
    JqDomain::PointCloudMergeBoundaryModel
    RebuildCoverageWithScanWidth(const JqDomain::PointCloudMergeBoundaryModel& model,
                                 const DeVozIO::DirectLasLodStore& store,
                                 JqDomain::PointCloudMergeProgressCallback progress = {}) const;
    JqDomain::PointCloudMergeResult Merge(const JqDomain::PointCloudMergeRequest& request,
                                          JqDomain::PointCloudMergeProgressCallback progress = {},
                                          JqShared::CancelCallback canceled = {}) const;

private:
    std::unique_ptr<DeVozService::IPointCloudMergeService> m_service =
        std::make_unique<DeVozService::PointCloudMergeService>();
};

} // namespace DeVozWorkflow
