#pragma once

#include "pointcloud/DirectLasLodStore.h"

#include <optional>

namespace Terrolan {

/// One cloud's share of a profile.
struct ProfileSource {
    JqDomain::PointCloudProfileRequest request;
    /// Spares reading the request's LAS files. May be null.
    std::shared_ptr<const DeVozIO::DirectLasLodStore> store;
    /// Replaces the points' source index, so that they are coloured by layer.
    std::optional<std::uint16_t> colorIndex;
};

/// Cuts the band out of each of at least one source and joins the points. The first failure or
/// cancel is the result instead. Any thread may run it.
JqDomain::PointCloudProfileResult
ProfileExtractionTask(const std::vector<ProfileSource>& sources,
                      const JqDomain::PointCloudPackageProgressCallback& progress = {},
                      const JqShared::CancelCallback& canceled = {});

} // namespace Terrolan
