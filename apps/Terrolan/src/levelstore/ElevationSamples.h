#pragma once

#include "raster/ElevationCoding.h"

namespace Terrolan {

using DeVozIO::ElevationCoding;
using DeVozIO::ReadElevationCoding;

/// Surface models often fill their holes with 0, so the planar view takes that for one too.
inline bool IsZeroHeight(double height)
{
    return std::abs(height) <= 1e-6;
}

/// Neither no-data nor at height 0.
inline bool IsValidElevationSample(float stored, const ElevationCoding& coding)
{
    return !coding.isNoData(stored) && !IsZeroHeight(coding.height(stored));
}

} // namespace Terrolan
