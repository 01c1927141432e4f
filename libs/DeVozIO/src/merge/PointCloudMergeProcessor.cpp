#include "merge/PointCloudMergeProcessor.h"

#include "merge/BoundaryModel.h"
#include "merge/MergeRun.h"
#include "merge/SourceDiscovery.h"

namespace DeVozIO {

using namespace JqDomain;

PointCloudMergeDiscoveryResult
PointCloudMergeProcessor::DiscoverSources(const PointCloudMergeDiscoveryRequest& request) const
{
    return DiscoverMergeSources(request);
}

PointCloudMergeBoundaryModel PointCloudMergeProcessor::ComputeBoundaryModel(
    const std::vector<PointCloudMergeSource>& sources) const
{
    return BoundariesFromLineSpacing(sources);
}

PointCloudMergeBoundaryModel PointCloudMergeProcessor::RebuildCoverageWithScanWidth(
    const PointCloudMergeBoundaryModel& model, const DirectLasLodStore& store,
    PointCloudMergeProgressCallback progress) const
{
    return BoundariesFromScanWidth(model, store, {std::move(progress)});
}

PointCloudMergeResult PointCloudMergeProcessor::Merge(const PointCloudMergeRequest& request,
                                                      PointCloudMergeProgressCallback progress,
                                                      JqShared::CancelCallback canceled) const
{
    return WriteReviewFile(request, {std::move(progress), std::move(canceled)});
}

} // namespace DeVozIO
