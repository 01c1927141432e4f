#include "editors/EditorTexts.h"

#include "tables/GnssTexts.h"
#include "text/AngleText.h"
#include "text/FiniteNumber.h"

#include <cmath>

namespace DuVazuVa {

using JqDomain::Gnss::Triple;

std::optional<double> ReadAngle(const QString& text)
{
    double degrees = 0;
    const bool ok = JqShared::ParseDmsAngle(ToUtf8StdString(text.trimmed()), degrees);
    return ok && std::isfinite(degrees) ? std::optional(degrees) : std::nullopt;
}

std::optional<double> ReadMeasuredHeight(const QString& text)
{
    const auto height = JqShared::FiniteNumber(text);
    return height && *height >= 0 ? height : std::nullopt;
}

bool IsInGeocentricRange(const Triple& xyz)
{
    const double radius = std::hypot(xyz[0], xyz[1], xyz[2]);
    return radius >= 1e6 && radius <= 1e8;
}

std::array<QString, 3> GeodeticTexts(const Triple& geodetic, int heightDecimals)
{
    return {FormatDms(geodetic[0], 2), FormatDms(geodetic[1], 3),
            FormatNumberText(geodetic[2], heightDecimals)};
}

QString FormatCovariance(double value)
{
    return std::isfinite(value) ? QString::number(value == 0 ? 0.0 : value, 'e', 3) : NoValueText;
}

} // namespace DuVazuVa
