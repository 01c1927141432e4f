#pragma once

#include "merge/PointCloudMergeProcessor.h"

#include <memory>

namespace DeVozService {

class IPointCloudMergeService {
public:
    virtual ~IPointCloudMergeService() = default;
    virtual JqDomain::PointCloudMergeDiscoveryResult
    DiscoverSources(const JqDomain::PointCloudMergeDiscoveryRequest& request) const = 0;
    virtual JqDomain::PointCloudMergeBoundaryModel
    ComputeBoundaryModel(const std::vector<JqDomain::PointCloudMergeSource>& sources) const = 0;
    virtual JqDomain::PointCloudMergeBoundaryModel
    RebuildCoverageWithScanWidth(const JqDomain::PointCloudMergeBoundaryModel& model,
                                 const DeVozIO::DirectLasLodStore& store,
                                 JqDomain::PointCloudMergeProgressCallback progress) const = 0;
    virtual JqDomain::PointCloudMergeResult
    Merge(const JqDomain::PointCloudMergeRequest& request,
          JqDomain::PointCloudMergeProgressCallback progress,
          JqShared::CancelCallback canceled) const = 0;
};

/// Overlapping flights into one review file. The processor says what each operation does.
class PointCloudMergeService final : public IPointCloudMergeService {
public:
    JqDomain::PointCloudMergeDiscoveryResult
    DiscoverSources(const JqDomain::PointCloudMergeDiscoveryRequest& request) const override;
    JqDomain::PointCloudMergeBoundaryModel ComputeBoundaryModel(
        const std::vector<JqDomain::PointCloudMergeSource>& sources) const override;
    JqDomain::PointCloudMergeBoundaryModel
    RebuildCoverageWithScanWidth(const JqDomain::PointCloudMergeBoundaryModel& model,
                                 const DeVozIO::DirectLasLodStore& store,
                                 JqDomain::PointCloudMergeProgressCallback progress) const override;
    JqDomain::PointCloudMergeResult Merge(const JqDomain::PointCloudMergeRequest& request,
                                          JqDomain::PointCloudMergeProgressCallback progress,
                                          JqShared::CancelCallback canceled) const override;

private:
    std::unique_ptr<DeVozIO::IPointCloudMergeProcessor> m_processor =
        std::make_unique<DeVozIO::PointCloudMergeProcessor>();
};

} // namespace DeVozService
