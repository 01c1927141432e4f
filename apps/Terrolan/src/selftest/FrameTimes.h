#pragma once

#include "selftest/SelfTestRun.h"

namespace Terrolan {

/// A camera movement is measured over so many frames.
inline constexpr int TimedFrames = 60;
/// In metres: a district, a site and a close view.
inline constexpr double TimedSpans[] = {20'000, 2000, 100};

/// Milliseconds from a move of the camera until its frame has been read back.
struct FrameTimes {
    double median = 0;
    double p95 = 0;
    double longest = 0;
};

/// Runs outside the measured time.
using AfterFrame = std::function<void(int step, const QImage& frame)>;

FrameTimes TimeFrames(const SelfTestRun& run, ViewKind view,
                      const std::function<void(int step)>& move, const AfterFrame& afterFrame);
/// Turns the projected view by a drag with the middle button.
FrameTimes TimeRotation(const SelfTestRun& run, const AfterFrame& afterFrame);

} // namespace Terrolan
