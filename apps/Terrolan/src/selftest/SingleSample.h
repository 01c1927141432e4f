#pragma once

#include "pointcloud/PointCloudLayer.h"
#include "selftest/SelfTestRun.h"

namespace Terrolan {

/// The first stage of every scenario on one LAS or LAZ file. Making it shows the window, loads the
/// sample into the projected view, and checks that all its points are resident and have colours.
struct SingleSample {
    explicit SingleSample(const SelfTestRun& run);

    /// The view's only one. It has its `directStore` and `directData`.
    std::shared_ptr<PointCloudLayer> layer;
    MetricsFile metrics;
    /// The vertices of all resident blocks.
    std::uint64_t residentPoints = 0;
};

} // namespace Terrolan
