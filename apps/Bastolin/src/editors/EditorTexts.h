#pragma once

#include "gnss/GnssValues.h"

#include <QString>

#include <optional>

// What several editors read and show.
namespace DuVazuVa {

inline constexpr char NoValueText[] = "—";
inline constexpr char InvalidHeightText[] = "量高必须为非负有限数值";

/// Decimal degrees, or degrees, minutes and seconds; S and W are negative.
std::optional<double> ReadAngle(const QString& text);
/// Nothing unless the text is a finite number that isn't negative.
std::optional<double> ReadMeasuredHeight(const QString& text);

/// Between 1,000 and 100,000 km from the centre of the earth, both included.
bool IsInGeocentricRange(const JqDomain::Gnss::Triple& xyz);

/// Latitude, longitude and height, as the edits show them.
std::array<QString, 3> GeodeticTexts(const JqDomain::Gnss::Triple& geodetic, int heightDecimals);
/// 2.500e-05: square metres of a baseline would all read 0.000.
QString FormatCovariance(double value);

} // namespace DuVazuVa
