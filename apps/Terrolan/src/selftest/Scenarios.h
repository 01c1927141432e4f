#pragma once

#include "selftest/SelfTestRun.h"

namespace Terrolan {

/// Runs the one scenario that the environment's switches and the samples choose.
void runChosenScenario(const SelfTestRun& run);

// Without a view

// Rasters

// Streamed packages

// One LAS or LAZ file

// Several files

} // namespace Terrolan
