#pragma once

#include "selftest/CloudChecks.h"
#include "selftest/RawPoints.h"

namespace Terrolan {

/// In metres. From so near, every raw point in sight must be drawn.
inline constexpr double NearSpans[] = {100, 30, 10};

/// What a view draws of a layer, beside what it should draw. Make it when the view has settled.
struct NearView {
    NearView(const SelfTestRun& run, ViewKind view, const PointCloudLayer& layer);

    /// There are points in sight, and all of them are cached and drawn.
    bool isComplete() const { return !raw.empty() && cached == raw && drawn == expectedDrawn; }
    /// What a click on the first raw point finds.
    std::optional<osg::Vec3d> pickFirstPoint(const SelfTestRun& run, ViewKind view) const;

    Sight sight;
    /// Around all the ground in sight.
    JqDomain::MapExtent box;
    /// False when the package could not be read; there are no raw points then.
    bool isRead = false;
    SortedPoints raw;
    /// A layer in memory is its own cache.
    SortedPoints cached;
    /// Vertices are floats, so a point on the view's edge may be drawn just inside or outside it.
    std::uint64_t expectedDrawn = 0;
    std::uint64_t drawn = 0;
};

} // namespace Terrolan
