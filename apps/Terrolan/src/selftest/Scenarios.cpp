#include "selftest/Scenarios.h"

#include "pointcloud/LasSources.h"
#include "selftest/MessageBoxCloser.h"
#include "selftest/SingleSample.h"
#include "shell/WorkbenchContext.h"

#include <QMainWindow>

namespace Terrolan {

namespace {

/// A switch counts whatever its value, an empty one too.
bool IsOn(const char* name)
{
    return qEnvironmentVariableIsSet(name);
}

void RunRasterScenarios(const SelfTestRun& run)
{
    const OsgPlanarImageLayer& layer = RunRasterPathScenario(run);
    if (IsOn("JQ_RASTER_REFINEMENT_TEST"))
        RunRasterRefinementScenario(run, layer);
}

void RunSingleSampleScenario(const SelfTestRun& run)
{
    SingleSample sample(run);
    if (IsOn("JQ_DENSITY_TEST"))
        return RunDensityScenario(run, sample, IsOn("JQ_DENSITY_WHEEL_TEST"));
    if (IsOn("JQ_POINT_PICK_TEST"))
        return RunPointPickScenario(run, sample);
    if (IsOn("JQ_PROFILE_INDEX_TEST"))
        return RunProfileIndexScenario(run, sample);
    RunBrowseScenario(run, sample);
}

void RunChosenScenario(const SelfTestRun& run)
{
    if (IsOn("JQ_SCREEN_COVERAGE_TEST"))
        return RunScreenCoverageRegression(run.firstSample());
    if (IsOn("JQ_RASTER_PATH_TEST"))
        return RunRasterScenarios(run);
    if (IsOn("JQ_FORMAT_EXTENSION_TEST"))
        return RunFormatExtensionScenario(run);

    CheckMiddleButtonCamera();
    if (IsOn("JQ_SPLIT_DENSITY_TEST"))
        return RunSplitDensityScenario(run, qgetenv("JQ_SPLIT_DENSITY_TEST") == "planar"
                                                ? ViewKind::Planar
                                                : ViewKind::Projected);
    if (IsOn("JQ_PLANAR_STREAM_TEST"))
        return RunPlanarStreamScenario(run);
    if (run.samples.size() != 1)
        return RunMultiLayerScenario(run);
    if (DeVozIO::IsJlasPath(run.firstSample().toStdString()))
        return RunProjectedStreamScenario(run);
    RunSingleSampleScenario(run);
}

} // namespace

bool RunPointCloudLayerRegression(const SelfTestRun& run, QString& error)
{
    run.context.window.setProperty("pointcloudRegression", true);
    const MessageBoxCloser closer;
    std::string message;
    const bool passed = JqShared::Attempt(&message, [&] { RunChosenScenario(run); });
    if (!passed)
        error = QString::fromStdString(message);
    return passed;
}

} // namespace Terrolan
