#pragma once

#include "StaticAPI.h"

namespace mostrane {

/// Whether the input holds any precise block, or else any broadcast record.
bool HasOrbits(const StaticNav_t& nav, bool precise);

/// Adds the caller's broadcast records and, when asked, its precise samples to the process-wide
/// stores. A negative count or a null array holds nothing; a precise block's counts are cut to its
/// arrays; satellites out of range are skipped.
void LoadNavigation(const StaticNav_t& nav, bool withPreciseSamples);

} // namespace mostrane
