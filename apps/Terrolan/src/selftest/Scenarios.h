#pragma once

#include "selftest/SelfTestRun.h"

namespace Terrolan {

class OsgPlanarImageLayer;
struct SingleSample;

/// Runs the one scenario that the environment's switches and the samples choose. Meanwhile no
/// message box waits for a user, and the layers aren't saved. On failure `error` says why.
bool runPointCloudLayerRegression(const SelfTestRun& run, QString& error);

// Without a view
void checkMiddleButtonCamera();
/// Leaves the sample's package beside it.
void runScreenCoverageRegression(const QString& sample);

// Rasters
/// Gives the sample's layer, which shows its first picture.
OsgPlanarImageLayer& runRasterPathScenario(const SelfTestRun& run);
void runRasterRefinementScenario(const SelfTestRun& run, const OsgPlanarImageLayer& layer);
void runFormatExtensionScenario(const SelfTestRun& run);

// Any cloud, in the planar or the projected view
void runSplitDensityScenario(const SelfTestRun& run, ViewKind view);

// Streamed packages
/// Takes LAS and LAZ files too.
void runPlanarStreamScenario(const SelfTestRun& run);
void runProjectedStreamScenario(const SelfTestRun& run);

// One LAS or LAZ file
void runDensityScenario(const SelfTestRun& run, SingleSample& sample, bool byWheel);
void runPointPickScenario(const SelfTestRun& run, SingleSample& sample);
void runProfileIndexScenario(const SelfTestRun& run, SingleSample& sample);
void runBrowseScenario(const SelfTestRun& run, SingleSample& sample);

// Several files
void runMultiLayerScenario(const SelfTestRun& run);

} // namespace Terrolan
