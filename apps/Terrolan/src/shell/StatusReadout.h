#pragma once

#include <QString>

namespace Terrolan {

/// 116.5 gives 116°30'00.00", -0.5 gives -00°30'00.00".
QString FormatDegreesMinutesSeconds(double degrees);

/// The status bar's position text for the globe.
QString FormatStatusReadout(double longitude, double latitude, double height, int level,
                            int framesPerSecond);

} // namespace Terrolan
