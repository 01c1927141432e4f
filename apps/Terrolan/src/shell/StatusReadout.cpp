#include "shell/StatusReadout.h"

#include <cmath>

namespace Terrolan {

QString FormatDegreesMinutesSeconds(double degrees)
{
    const long long hundredths = std::llround(std::abs(degrees) * 360000);
    return QString::asprintf("%s%02lld°%02lld'%02lld.%02lld\"", degrees < 0 ? "-" : "",
                             hundredths / 360000, hundredths / 6000 % 60, hundredths / 100 % 60,
                             hundredths % 100);
}

QString FormatStatusReadout(double longitude, double latitude, double height, int level,
                            int framesPerSecond)
{
    return QString("位置: %1  %2  高程: %3  层级:%4  帧率: %5     ")
        .arg(FormatDegreesMinutesSeconds(longitude), FormatDegreesMinutesSeconds(latitude),
             QString::number(height, 'f', 3), QString::number(level),
             QString::number(framesPerSecond));
}

} // namespace Terrolan
