#pragma once

#include "coordinates/CoordinateRecords.h"
#include "tables/GnssTexts.h"

// Shared by the tables of coordinates.
namespace DuVazuVa {

/// Where the plane's X axis points.
inline QString NorthWord(const JqDomain::GaussProjectionSettings& system)
{
    return system.northPositive ? "北" : "南";
}

inline QString EastWord(const JqDomain::GaussProjectionSettings& system)
{
    return system.eastPositive ? "东" : "西";
}

inline QString NorthHeader(const JqDomain::GaussProjectionSettings& system)
{
    return system.northPositive ? "北坐标 X (m)" : "南坐标 X (m)";
}

inline QString EastHeader(const JqDomain::GaussProjectionSettings& system)
{
    return system.eastPositive ? "东坐标 Y (m)" : "西坐标 Y (m)";
}

inline QString DmsOrDash(bool hasValue, double degrees, int degreeWidth)
{
    return hasValue ? FormatDms(degrees, degreeWidth) : "—";
}

} // namespace DuVazuVa
