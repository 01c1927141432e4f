#pragma once

#include "gnss/Project.h"
#include "jobs/Progress.h"

#include <functional>
#include <string>

// Both functions return an empty text or the reason, never throw, and call back on their thread.
namespace JqService::Gnss {

using DronePhotoProgressCallback = std::function<void(const JqDomain::Gnss::DronePhotoProgress&)>;

/// Gives every exposure of every flight its photo, camera position and gimbal angles. A flight that
/// isn't ready keeps its old photos and says why in its message. After a failure or a cancel the
/// project is partly updated, so give it a working copy.
[[nodiscard]] std::string
ComputeDronePhotoPositions(JqDomain::Gnss::Project& project,
                           const JqShared::CancelCallback& cancel = {},
                           const DronePhotoProgressCallback& progress = {});

/// Brings the photos that were current in `before` to the coordinate settings of `after`, which has
/// the same flights. After a failure `after` is as it was.
[[nodiscard]] std::string
RefreshDronePhotosAfterSettingsChange(const JqDomain::Gnss::Project& before,
                                      JqDomain::Gnss::Project& after);

} // namespace JqService::Gnss
