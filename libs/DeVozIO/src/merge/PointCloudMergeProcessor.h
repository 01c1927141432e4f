#pragma once

#include "jobs/Progress.h"
#include "merge/PointCloudMergeRecords.h"

namespace DeVozIO {

class DirectLasLodStore;

/// Overlapping flights into one review file. Callbacks run on the calling thread.
class PointCloudMergeProcessor {
public:
    /// Gives every SBET file to one cloud and every cloud a short id. Reads no file while the names
    /// decide. Never throws.
    static JqDomain::PointCloudMergeDiscoveryResult
    DiscoverSources(const JqDomain::PointCloudMergeDiscoveryRequest& request,
                    const JqShared::CancelCallback& canceled = {});

    /// One territory for each source, from its survey lines and their spacing. Never throws.
    static JqDomain::PointCloudMergeBoundaryModel
    ComputeBoundaryModel(const std::vector<JqDomain::PointCloudMergeSource>& sources,
                         const JqShared::CancelCallback& canceled = {});

    /// The same from the swaths' real width. The store holds the clouds in the order of the
    /// polygons. Throws the user's text or `Canceled`; the first model is then still good.
    static JqDomain::PointCloudMergeBoundaryModel
    RebuildCoverageWithScanWidth(JqDomain::PointCloudMergeBoundaryModel model,
                                 const DirectLasLodStore& store,
                                 JqDomain::PointCloudMergeProgressCallback progress = {},
                                 JqShared::CancelCallback canceled = {});

    /// Writes every point once: with its source's class, or with the delete class where it lies on
    /// another's ground. The file gets its name after it was read back; none is replaced. Never
    /// throws.
    static JqDomain::PointCloudMergeResult
    Merge(const JqDomain::PointCloudMergeRequest& request,
          JqDomain::PointCloudMergeProgressCallback progress = {},
          JqShared::CancelCallback canceled = {});
};

} // namespace DeVozIO
