#include "merge/PointCloudMergeService.h"

namespace DeVozService {

using namespace JqDomain;

PointCloudMergeDiscoveryResult
PointCloudMergeService::DiscoverSources(const PointCloudMergeDiscoveryRequest& request) const
{
    return m_processor->DiscoverSources(request);
}

PointCloudMergeBoundaryModel PointCloudMergeService::ComputeBoundaryModel(
    const std::vector<PointCloudMergeSource>& sources) const
{
    return m_processor->ComputeBoundaryModel(sources);
}

PointCloudMergeBoundaryModel
PointCloudMergeService::RebuildCoverageWithScanWidth(const PointCloudMergeBoundaryModel& model,
                                                     const DeVozIO::DirectLasLodStore& store,
                                                     PointCloudMergeProgressCallback progress) const
{
    return m_processor->RebuildCoverageWithScanWidth(model, store, std::move(progress));
}

PointCloudMergeResult PointCloudMergeService::Merge(const PointCloudMergeRequest& request,
                                                    PointCloudMergeProgressCallback progress,
                                                    JqShared::CancelCallback canceled) const
{
    return m_processor->Merge(request, std::move(progress), std::move(canceled));
}

} // namespace DeVozService
