#include "merge/PointCloudMergeWorkflow.h"

namespace DeVozWorkflow {

using namespace JqDomain;

PointCloudMergeDiscoveryResult
PointCloudMergeWorkflow::DiscoverSources(const PointCloudMergeDiscoveryRequest& request) const
{
    return m_service->DiscoverSources(request);
}

PointCloudMergeBoundaryModel PointCloudMergeWorkflow::ComputeBoundaryModel(
    const std::vector<PointCloudMergeSource>& sources) const
{
    return m_service->ComputeBoundaryModel(sources);
}

PointCloudMergeBoundaryModel PointCloudMergeWorkflow::RebuildCoverageWithScanWidth(
    const PointCloudMergeBoundaryModel& model, const DeVozIO::DirectLasLodStore& store,
    PointCloudMergeProgressCallback progress) const
{
    return m_service->RebuildCoverageWithScanWidth(model, store, std::move(progress));
}

PointCloudMergeResult PointCloudMergeWorkflow::Merge(const PointCloudMergeRequest& request,
                                                     PointCloudMergeProgressCallback progress,
                                                     JqShared::CancelCallback canceled) const
{
    return m_service->Merge(request, std::move(progress), std::move(canceled));
}

} // namespace DeVozWorkflow
