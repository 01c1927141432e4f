#pragma once

#include "pointcloud/PointCloudLayer.h"
#include "selftest/SelfTestRun.h"

namespace Terrolan {

/// A pick in the projected view gives a raw point and its layer, and so do the tool tip, a drawn
/// line and the profile's start. Passes a package by. Leaves all layers visible and snapping on.
void CheckProjectedPointPick(const SelfTestRun& run, const PointCloudLayer& layer,
                             MetricsFile* metrics = nullptr);

/// Whether a pick at the point's pixel gives exactly that point of that layer.
bool IsPicked(const SelfTestRun& run, ViewKind view, const osg::Vec3d& point,
              const LayerId& layerId);
/// Whether a line begun at the point's pixel has exactly that vertex. Clears the drawing again.
bool IsDrawnExactly(const SelfTestRun& run, ViewKind view, const osg::Vec3d& point);

} // namespace Terrolan
