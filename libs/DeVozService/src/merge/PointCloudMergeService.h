#pragma once

#include "merge/PointCloudMergeProcessor.h"

#include <memory>

namespace DeVozService {

/// The processor says what each operation does.
class PointCloudMergeService {
public:
    JqDomain::PointCloudMergeDiscoveryResult
    DiscoverSources(const JqDomain::PointCloudMergeDiscoveryRequest& request) const
    {
        return m_processor->DiscoverSources(request);
    }

    JqDomain::PointCloudMergeBoundaryModel
    ComputeBoundaryModel(const std::vector<JqDomain::PointCloudMergeSource>& sources) const
    {
        return m_processor->ComputeBoundaryModel(sources);
    }

    JqDomain::PointCloudMergeBoundaryModel
    RebuildCoverageWithScanWidth(const JqDomain::PointCloudMergeBoundaryModel& model,
                                 const DeVozIO::DirectLasLodStore& store,
                                 JqDomain::PointCloudMergeProgressCallback progress) const
    {
        return m_processor->RebuildCoverageWithScanWidth(model, store, std::move(progress));
    }

    JqDomain::PointCloudMergeResult Merge(const JqDomain::PointCloudMergeRequest& request,
                                          JqDomain::PointCloudMergeProgressCallback progress,
                                          JqShared::CancelCallback canceled) const
    {
        return m_processor->Merge(request, std::move(progress), std::move(canceled));
    }

private:
    std::unique_ptr<DeVozIO::IPointCloudMergeProcessor> m_processor =
        std::make_unique<DeVozIO::PointCloudMergeProcessor>();
};

} // namespace DeVozService
