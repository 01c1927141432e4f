// A view that shares the window with the other one draws a cloud as densely as it does alone.
#include "selftest/Scenarios.h"

#include "selftest/CloudChecks.h"
#include "shell/WorkbenchContext.h"

#include <QScopedValueRollback>
#include <QSplitter>

namespace Terrolan {

namespace {

enum Layout { Alone, Half, Third, AloneAgain };

const PointCloudLayer& LoadSamples(const SelfTestRun& run, ViewKind view)
{
    Require(StartCloudLoad(run, view), "同屏测试加载未启动");
    Require(WaitForPointCloudLoadIdle(run), "同屏测试加载超时");
    const PointCloudLayer* layer = LoadedCloud(run, view);
    Require(layer, "同屏测试加载失败");
    return *layer;
}

void ApplyLayout(ViewArea& views, ViewKind view, Layout layout)
{
    QSplitter& splitter = views.dualViewSplitter();
    const int third = splitter.width() / 3;
    const int rest = 2 * splitter.width() / 3;
    if (layout == Half)
        views.enterDualView();
    else if (layout == Third)
        splitter.setSizes(view == ViewKind::Planar ? QList{third, rest} : QList{rest, third});
    else if (layout == AloneAgain)
        views.exitDualView();
    ProcessEventsFor(150);
    ProcessEventsUntil([&] { return views.window(view)->width() == splitter.sizes()[int(view)]; },
                       10'000);
}

/// Shows `Span` metres across the view, and counts what it draws in the middle tenth of them.
std::uint64_t CountCorePoints(const SelfTestRun& run, ViewKind view, const PointCloudLayer& layer,
                              double span)
{
    const double x = ReferencePlace.x(), y = ReferencePlace.y(), z = ReferencePlace.z();
    AimAt(run, view, {x - span / 2, x + span / 2, y - span / 40, y + span / 40, z, z},
          run.context.views.window(view)->width());
    Require(SettleCloud(run, view, layer, 90'000), "同屏流加载失败或超出缓存上限");
    return CountDrawnPoints(layer, [&](const osg::Vec3d& point) {
        return std::abs(point.x() - x) <= span / 20 && std::abs(point.y() - y) <= span / 20;
    });
}

} // namespace

void RunSplitDensityScenario(const SelfTestRun& run, ViewKind view)
{
    ViewArea& views = run.context.views;
    run.show(view);
    const PointCloudLayer& layer = LoadSamples(run, view);
    // Resident blocks keep their count through small changes of size.
    const double tolerance = layer.blockStream ? 0.999 : 0.9;
    // The other side of the dual view must not move this camera.
    const QScopedValueRollback unsynced(views.hooks(view).followExtent, {});

    MetricsFile metrics;
    for (const int span : {20'000, 8000, 100}) {
        std::uint64_t baseline = 0;
        for (const Layout layout : {Alone, Half, Third, AloneAgain}) {
            ApplyLayout(views, view, layout);
            const std::uint64_t count = CountCorePoints(run, view, layer, span);
            const int width = views.window(view)->width();
            metrics.write(
                QString("span=%1 layout=%2 width=%3 scale=%4 submitted_core=%5 cache_bytes=%6")
                    .arg(span)
                    .arg(layout)
                    .arg(width)
                    .arg(views.dualViewDensityScale(width))
                    .arg(count)
                    .arg(layer.blockStream ? layer.blockStream->cacheBytes() : 0));
            run.capture(view).save(SideFilePath(QString(".%1-%2.png").arg(span).arg(layout)));
            if (layout == Alone)
                baseline = count;
            Require(baseline > 0 && double(count) >= double(baseline) * tolerance,
                    "同屏或恢复单屏后的点数超出稳定显示容差");
            RequireOnScreen(run, view, layer);
        }
    }
}

} // namespace Terrolan
