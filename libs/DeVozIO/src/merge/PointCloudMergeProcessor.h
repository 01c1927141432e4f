#pragma once

#include "jobs/Progress.h"
#include "merge/PointCloudMergeRecords.h"

namespace DeVozIO {

class DirectLasLodStore;

class IPointCloudMergeProcessor {
public:
    virtual ~IPointCloudMergeProcessor() = default;

    /// Gives every SBET file to one cloud and every cloud a short id. Reads no file while the names
    /// decide. Never throws.
    virtual JqDomain::PointCloudMergeDiscoveryResult
    DiscoverSources(const JqDomain::PointCloudMergeDiscoveryRequest& request) const = 0;

    /// One territory for each source, from its survey lines and their spacing. Never throws.
    virtual JqDomain::PointCloudMergeBoundaryModel
    ComputeBoundaryModel(const std::vector<JqDomain::PointCloudMergeSource>& sources) const = 0;

    /// The same from the swaths' real width. The store holds the clouds in the order of the
    /// polygons. Throws the user's text; the first model is then still good.
    virtual JqDomain::PointCloudMergeBoundaryModel
    RebuildCoverageWithScanWidth(const JqDomain::PointCloudMergeBoundaryModel& model,
                                 const DirectLasLodStore& store,
                                 JqDomain::PointCloudMergeProgressCallback progress) const = 0;

    /// Writes every point once: with its source's class, or with the delete class where it lies on
    /// another's ground. The file gets its name after it was read back; none is replaced. Never
    /// throws.
    virtual JqDomain::PointCloudMergeResult
    Merge(const JqDomain::PointCloudMergeRequest& request,
          JqDomain::PointCloudMergeProgressCallback progress,
          JqShared::CancelCallback canceled) const = 0;
};

/// Holds no state; callbacks run on the calling thread.
class PointCloudMergeProcessor final : public IPointCloudMergeProcessor {
public:
    JqDomain::PointCloudMergeDiscoveryResult
    DiscoverSources(const JqDomain::PointCloudMergeDiscoveryRequest& request) const override;
    JqDomain::PointCloudMergeBoundaryModel ComputeBoundaryModel(
        const std::vector<JqDomain::PointCloudMergeSource>& sources) const override;
    JqDomain::PointCloudMergeBoundaryModel
    RebuildCoverageWithScanWidth(const JqDomain::PointCloudMergeBoundaryModel& model,
                                 const DirectLasLodStore& store,
                                 JqDomain::PointCloudMergeProgressCallback progress) const override;
    JqDomain::PointCloudMergeResult Merge(const JqDomain::PointCloudMergeRequest& request,
                                          JqDomain::PointCloudMergeProgressCallback progress,
                                          JqShared::CancelCallback canceled) const override;
};

} // namespace DeVozIO
