#pragma once

#include "pointcloud/PointCloudLayer.h"

namespace Terrolan {

/// The resident blocks of a layer in memory hold its store's points, and no others.
void CheckResidentPoints(const PointCloudLayer& layer);

/// A store's profiles, its thinning, and its queries under a camera that never rests.
void CheckStoreQueries(const std::shared_ptr<DeVozIO::DirectLasLodStore>& store);

} // namespace Terrolan
