#include "selftest/Scenarios.h"

#include "pointcloud/LasSources.h"
#include "selftest/MessageBoxCloser.h"
#include "selftest/SingleSample.h"
#include "shell/WorkbenchContext.h"

#include <QMainWindow>

namespace Terrolan {

namespace {

/// A switch counts whatever its value, an empty one too.
bool isOn(const char* name)
{
    return qEnvironmentVariableIsSet(name);
}

void runRasterScenarios(const SelfTestRun& run)
{
    const OsgPlanarImageLayer& layer = runRasterPathScenario(run);
    if (isOn("JQ_RASTER_REFINEMENT_TEST"))
        runRasterRefinementScenario(run, layer);
}

void runSingleSampleScenario(const SelfTestRun& run)
{
    SingleSample sample(run);
    if (isOn("JQ_DENSITY_TEST"))
        return runDensityScenario(run, sample, isOn("JQ_DENSITY_WHEEL_TEST"));
    if (isOn("JQ_POINT_PICK_TEST"))
        return runPointPickScenario(run, sample);
    if (isOn("JQ_PROFILE_INDEX_TEST"))
        return runProfileIndexScenario(run, sample);
    runBrowseScenario(run, sample);
}

void runChosenScenario(const SelfTestRun& run)
{
    if (isOn("JQ_SCREEN_COVERAGE_TEST"))
        return runScreenCoverageRegression(run.firstSample());
    if (isOn("JQ_RASTER_PATH_TEST"))
        return runRasterScenarios(run);
    if (isOn("JQ_FORMAT_EXTENSION_TEST"))
        return runFormatExtensionScenario(run);

    checkMiddleButtonCamera();
    if (isOn("JQ_SPLIT_DENSITY_TEST"))
        return runSplitDensityScenario(run, qgetenv("JQ_SPLIT_DENSITY_TEST") == "planar"
                                                ? ViewKind::Planar
                                                : ViewKind::Projected);
    if (isOn("JQ_PLANAR_STREAM_TEST"))
        return runPlanarStreamScenario(run);
    if (run.samples.size() != 1)
        return runMultiLayerScenario(run);
    if (DeVozIO::IsJlasPath(run.firstSample().toStdString()))
        return runProjectedStreamScenario(run);
    runSingleSampleScenario(run);
}

} // namespace

bool runPointCloudLayerRegression(const SelfTestRun& run, QString& error)
{
    run.context.window.setProperty("pointcloudRegression", true);
    const MessageBoxCloser closer;
    std::string message;
    const bool passed = JqShared::Attempt(&message, [&] { runChosenScenario(run); });
    if (!passed)
        error = QString::fromStdString(message);
    return passed;
}

} // namespace Terrolan
