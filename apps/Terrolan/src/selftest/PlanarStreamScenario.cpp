// The planar view shows a package or LAS files completely and steadily, and reads nothing twice.
#include "selftest/Scenarios.h"

#include "planar/OsgPlanarWidget.h"
#include "selftest/FrameTimes.h"
#include "selftest/NearView.h"
#include "shell/WorkbenchContext.h"

#include <QCoreApplication>
#include <QElapsedTimer>

namespace Terrolan {

namespace {

using VertexArrays = std::vector<osg::ref_ptr<const osg::Array>>;

/// A null image is not.
bool IsMostlyBlackImage(const QImage& image)
{
    std::int64_t black = 0;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            black += (image.pixel(x, y) & RGB_MASK) == 0;
    return 2 * black > std::int64_t(image.width()) * image.height();
}

/// Keeps the frame as a side file.
void RequireBlackFrame(const SelfTestRun& run, const QString& suffix, const char* message)
{
    const QImage frame = run.capture(ViewKind::Planar);
    frame.save(SideFilePath(suffix));
    Require(IsMostlyBlackImage(frame), message);
}

const PointCloudLayer& Load(const SelfTestRun& run, MetricsFile& metrics)
{
    QElapsedTimer timer;
    timer.start();
    Require(StartCloudLoad(run, ViewKind::Planar), "二维加载未启动");
    Require(WaitForPointCloudLoadIdle(run) && LoadedCloud(run, ViewKind::Planar), "二维加载失败");
    const PointCloudLayer& layer = *LoadedCloud(run, ViewKind::Planar);
    metrics.write(
        QString("load_ms=%1 mode=%2").arg(timer.elapsed()).arg(layer.blockStream ? "JQC" : "LAS"));
    return layer;
}

struct PlanarCloudChecks {
    const SelfTestRun& run;
    const PointCloudLayer& layer;
    MetricsFile& metrics;

    void checkAll() const
    {
        waitForPlanarStreamStatistics();
        Require(layer.rootNode() && layer.rootNode()->getNumParents() > 0, "二维未挂接空间块");
        const VertexArrays residentAtFirst = residentArrays();
        if (layer.directData)
            Require(layer.directData->residentPointCount() == layer.directStore->PointCount(),
                    "二维 LAS 常驻点数不完整");
        for (const double span : NearSpans)
            checkNearView(span);
        if (layer.blockStream)
            checkRevisit();
        checkStillPicture();
        for (const double span : TimedSpans)
            timePan(span);
        Require(residentArrays() == residentAtFirst, "二维 LAS 浏览重建了常驻数组");
    }

    void waitForPlanarStreamStatistics() const
    {
        QElapsedTimer timer;
        timer.start();
        const bool settled = SettleCloud(run, ViewKind::Planar, layer);
        if (const auto& stream = layer.blockStream)
            metrics.write(QString("settle_ms=%1 queries=%2 cache_bytes=%3")
                              .arg(timer.elapsed())
                              .arg(stream->queryCount())
                              .arg(stream->cacheBytes()));
        Require(settled, "二维 JLAS 缓存失败或超限");
    }

    void goTo(double span) const
    {
        AimAt(run, ViewKind::Planar, ReferencePlace, span);
        waitForPlanarStreamStatistics();
    }

    /// None for a package. They are held, so that a new array can't get an old one's address.
    VertexArrays residentArrays() const
    {
        VertexArrays arrays;
        if (layer.directData)
            for (const osg::Geometry* block : BlockGeometries(layer))
                arrays.push_back(block ? block->getVertexArray() : nullptr);
        return arrays;
    }

    void checkNearView(double span) const
    {
        goTo(span);
        RequireBlackFrame(run, QString(".near-%1.png").arg(span), "二维点云背景不是黑色");
        const NearView seen(run, ViewKind::Planar, layer);
        Require(seen.isRead, "二维原始层核对失败");
        metrics.write(QString("span=%1 original=%2 cached=%3 expected_gpu=%4 submitted=%5")
                          .arg(span)
                          .arg(seen.raw.size())
                          .arg(seen.cached.size())
                          .arg(seen.expectedDrawn)
                          .arg(seen.drawn));
        Require(seen.isComplete(), "二维近景显示缺点");
        RequireOnScreen(run, ViewKind::Planar, layer);
        const auto picked = seen.pickFirstPoint(run, ViewKind::Planar);
        Require(picked && std::binary_search(seen.raw.begin(), seen.raw.end(), *picked),
                "二维原始精度点选失败");
    }

    void checkRevisit() const
    {
        goTo(TimedSpans[0]);
        const std::uint64_t before = layer.blockStream->queryCount();
        goTo(NearSpans[0]);
        const std::uint64_t newQueries = layer.blockStream->queryCount() - before;
        metrics.write(QString("revisit_new_queries=%1").arg(newQueries));
        Require(newQueries == 0, "二维重访缓存未复用");
    }

    void checkStillPicture() const
    {
        run.capture(ViewKind::Planar);
        const QImage first = run.capture(ViewKind::Planar);
        ProcessEventsFor(200);
        Require(run.capture(ViewKind::Planar) == first, "二维静止画面不稳定");
    }

    void timePan(double span) const
    {
        goTo(span);
        const FrameTimes times = TimeFrames(
            run, ViewKind::Planar,
            [&](int step) {
                AimAt(run, ViewKind::Planar, ReferencePlace + osg::Vec3d(step * span / 300, 0, 0),
                      span);
            },
            [](int, const QImage&) { QCoreApplication::processEvents(); });
        waitForPlanarStreamStatistics();
        metrics.write(QString("pan_span=%1 frame_readback_ms_p50=%2 p95=%3")
                          .arg(span)
                          .arg(times.median)
                          .arg(times.p95));
    }
};

} // namespace

void RunPlanarStreamScenario(const SelfTestRun& run)
{
    run.show(ViewKind::Planar);
    run.context.views.view<OsgPlanarWidget>().setCoordinateGridVisible(false);
    RequireBlackFrame(run, ".empty.png", "二维空场景不是黑底");

    MetricsFile metrics;
    const PointCloudLayer& layer = Load(run, metrics);
    PlanarCloudChecks{run, layer, metrics}.checkAll();

    run.context.layers.removeLayerById(LayerId(layer.id));
    ProcessEventsFor(100);
    RequireBlackFrame(run, ".cleared.png", "移除点云后二维背景不是黑色");
}

} // namespace Terrolan
