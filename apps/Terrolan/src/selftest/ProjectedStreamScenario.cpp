// The projected view streams a package exactly, reads nothing twice and keeps its cache small.
#include "selftest/Scenarios.h"

#include "selftest/FrameTimes.h"
#include "selftest/NearView.h"

#include <QCoreApplication>
#include <QElapsedTimer>

namespace Terrolan {

namespace {

struct ProjectedStreamChecks {
    const SelfTestRun& run;
    const PointCloudLayer& layer;
    const JqcBlockStream& stream;
    MetricsFile& metrics;

    void checkAll() const
    {
        checkStillView();
        for (const double span : NearSpans)
            checkNearView(span);
        checkRevisit();
        for (const double span : TimedSpans)
            checkRotation(span);
    }

    void waitForProjectedStreamStatistics() const
    {
        QElapsedTimer timer;
        timer.start();
        const bool settled = SettleCloud(run, ViewKind::Projected, layer);
        metrics.write(QString("settle_ms=%1 queries=%2 switches=%3 cache_bytes=%4 error=%5")
                          .arg(timer.elapsed())
                          .arg(stream.queryCount())
                          .arg(stream.switchCount())
                          .arg(stream.cacheBytes())
                          .arg(stream.lastError()));
        Require(settled, "JLAS 流加载失败、超时或缓存超限");
    }

    void goTo(double span) const
    {
        AimAt(run, ViewKind::Projected, ReferencePlace, span);
        waitForProjectedStreamStatistics();
    }

    void checkStillView() const
    {
        waitForProjectedStreamStatistics();
        const std::uint64_t queries = stream.queryCount();
        const QImage first = run.capture(ViewKind::Projected);
        for (int round = 0; round < 8; ++round)
            waitForProjectedStreamStatistics();
        Require(stream.queryCount() == queries, "静止视角重复读取空间块");
        Require(!first.isNull() && run.capture(ViewKind::Projected) == first, "静止视角画面不稳定");
    }

    void checkNearView(double span) const
    {
        goTo(span);
        run.capture(ViewKind::Projected).save(SideFilePath(QString(".near-%1.png").arg(span)));
        const NearView seen(run, ViewKind::Projected, layer);
        metrics.write(
            QString("near_span=%1 original_visible=%2 cached_original=%3 submitted_visible=%4")
                .arg(span)
                .arg(seen.raw.size())
                .arg(seen.cached.size())
                .arg(seen.drawn));
        Require(seen.isComplete(), "JLAS 近景原始点与缓存/绘制不一致");
        RequireOnScreen(run, ViewKind::Projected, layer);
        Require(seen.pickFirstPoint(run, ViewKind::Projected) == seen.raw.front(),
                "JLAS 原始精度点选失败");
    }

    void checkRevisit() const
    {
        AimAt(run, ViewKind::Projected, layer.bounds());
        waitForProjectedStreamStatistics();
        const std::uint64_t queries = stream.queryCount(), reshows = stream.reshowCount();
        goTo(NearSpans[0]);
        metrics.write(QString("revisit_new_queries=%1 reused_nodes=%2")
                          .arg(stream.queryCount() - queries)
                          .arg(stream.reshowCount() - reshows));
        Require(stream.queryCount() == queries && stream.reshowCount() > reshows,
                "重访近景未复用缓存节点");
    }

    void checkRotation(double span) const
    {
        goTo(span);
        const std::uint64_t queries = stream.queryCount();
        const FrameTimes times = TimeRotation(run, [&](int step, const QImage& frame) {
            QCoreApplication::processEvents();
            if (step % 20 == 0 || step == TimedFrames - 1)
                frame.save(SideFilePath(QString(".rotation-%1-%2.png").arg(span).arg(step)));
            Require(IsCacheWithinCap(stream), "浏览缓存超过上限");
        });
        metrics.write(
            QString("rotation_span=%1 frame_readback_ms_p50=%2 p95=%3 max=%4 new_queries=%5")
                .arg(span)
                .arg(times.median)
                .arg(times.p95)
                .arg(times.longest)
                .arg(stream.queryCount() - queries));
        waitForProjectedStreamStatistics();
    }
};

} // namespace

void RunProjectedStreamScenario(const SelfTestRun& run)
{
    run.show(ViewKind::Projected);
    QElapsedTimer timer;
    timer.start();
    Require(StartCloudLoad(run, ViewKind::Projected) && WaitForPointCloudLoadIdle(run) &&
                LoadedCloud(run, ViewKind::Projected),
            "JLAS 加载失败");
    const PointCloudLayer& layer = *LoadedCloud(run, ViewKind::Projected);
    Require(layer.blockStream, "JLAS 未使用空间块流");

    MetricsFile metrics;
    metrics.write(QString("overview_load_ms=%1 original_points=%2")
                      .arg(timer.elapsed())
                      .arg(layer.packageData->info().pointCount));
    ProjectedStreamChecks{run, layer, *layer.blockStream, metrics}.checkAll();
}

} // namespace Terrolan
