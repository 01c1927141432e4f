#pragma once

#include <cmath>

namespace Terrolan {

/// What the wheel makes of a view's width or distance. `delta` is the y of
/// `QWheelEvent::angleDelta`: 120 for a notch, less for a touchpad's many small events, which
/// together zoom as much as the notch does.
inline double WheelZoomFactor(double delta)
{
    return std::pow(0.8, delta / 120);
}

} // namespace Terrolan
