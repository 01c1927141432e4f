#pragma once

#include "selftest/SelfTestRun.h"

namespace Terrolan {

class OsgPlanarImageLayer;
struct SingleSample;

/// Runs the one scenario that the environment's switches and the samples choose. Meanwhile no
/// message box waits for a user, and the layers aren't saved. On failure `error` says why.
bool RunPointCloudLayerRegression(const SelfTestRun& run, QString& error);

// Without a view
void CheckMiddleButtonCamera();
/// Leaves the sample's package beside it.
void RunScreenCoverageRegression(const QString& sample);

// Rasters
/// Gives the sample's layer, which shows its first picture.
OsgPlanarImageLayer& RunRasterPathScenario(const SelfTestRun& run);
void RunRasterRefinementScenario(const SelfTestRun& run, const OsgPlanarImageLayer& layer);
void RunFormatExtensionScenario(const SelfTestRun& run);

// Any cloud, in the planar or the projected view
void RunSplitDensityScenario(const SelfTestRun& run, ViewKind view);

// Streamed packages
/// Takes LAS and LAZ files too.
void RunPlanarStreamScenario(const SelfTestRun& run);
void RunProjectedStreamScenario(const SelfTestRun& run);

// One LAS or LAZ file
void RunDensityScenario(const SelfTestRun& run, SingleSample& sample, bool byWheel);
void RunPointPickScenario(const SelfTestRun& run, SingleSample& sample);
void RunProfileIndexScenario(const SelfTestRun& run, SingleSample& sample);
void RunBrowseScenario(const SelfTestRun& run, SingleSample& sample);

// Several files
void RunMultiLayerScenario(const SelfTestRun& run);

} // namespace Terrolan
