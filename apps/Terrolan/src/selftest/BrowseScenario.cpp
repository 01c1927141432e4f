// Browsing and turning a cloud in memory replaces none of its points, and gives real pictures.
#include "selftest/Scenarios.h"

#include "selftest/CloudChecks.h"
#include "selftest/FrameTimes.h"
#include "selftest/RawPoints.h"
#include "selftest/SingleSample.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QThread>

#include <numbers>

namespace Terrolan {

namespace {

constexpr int BrowseSteps = 120;

/// A closed path: in from 68 % of the cloud's extent to 8 % and out again, swaying sideways.
JqDomain::PointCloudBounds BrowseBox(const JqDomain::PointCloudBounds& all,
                                     const osg::Vec3d& centre, int step)
{
    const double angleRad = 2 * std::numbers::pi * step / (BrowseSteps - 1);
    const double share = 0.38 + 0.3 * std::cos(angleRad);
    const double width = (all.maxX - all.minX) * share, height = (all.maxY - all.minY) * share;
    const double x = centre.x() + std::sin(angleRad) * width * 0.12, y = centre.y();
    return {x - width / 2, x + width / 2, y - height / 2, y + height / 2, all.minZ, all.maxZ};
}

/// Processes events for so long, and gives the milliseconds of the longest pass.
qint64 LongestEventPassWithin(int milliseconds)
{
    qint64 longest = 0;
    QElapsedTimer whole, pass;
    whole.start();
    do {
        pass.start();
        QCoreApplication::processEvents(QEventLoop::AllEvents, 5);
        longest = std::max(longest, pass.elapsed());
        QThread::msleep(1);
    } while (whole.elapsed() < milliseconds);
    return longest;
}

/// Judged by every eighth pixel of every eighth row. A null frame is uniform.
bool IsUniform(const QImage& frame)
{
    for (int y = 0; y < frame.height(); y += 8)
        for (int x = 0; x < frame.width(); x += 8)
            if (frame.pixel(x, y) != frame.pixel(0, 0))
                return false;
    return true;
}

void CheckBrowsing(const SelfTestRun& run, SingleSample& sample, const osg::Vec3d& centre)
{
    const PointCloudLayer& layer = *sample.layer;
    // Held, so that their successors can't get the same addresses.
    const osg::ref_ptr root = layer.rootNode();
    osg::ref_ptr overview = layer.data().overviewPositions();
    int replacements = 0;
    qint64 longestPass = 0;
    QElapsedTimer timer;
    timer.start();
    for (int step = 0; step < BrowseSteps; ++step) {
        AimAt(run, ViewKind::Projected, BrowseBox(layer.bounds(), centre, step));
        longestPass = std::max(longestPass, LongestEventPassWithin(40));
        replacements += overview != layer.data().overviewPositions();
        overview = layer.data().overviewPositions();
        if (step % 20 == 0) {
            const QImage frame = run.capture(ViewKind::Projected);
            Require(!IsUniform(frame) && frame.save(SideFilePath(QString(".%1.png").arg(step))),
                    "帧缓冲截图失败");
            RequireOnScreen(run, ViewKind::Projected, layer);
        }
    }
    sample.metrics.write(QString("browse_ms=%1 updates_during_motion=%2 worst_event_ms=%3")
                             .arg(timer.elapsed())
                             .arg(replacements)
                             .arg(longestPass));
    Require(replacements == 0 && root == layer.rootNode() && IsShownResident(layer),
            "内存浏览仍替换点集");
}

void MeasureRotation(const SelfTestRun& run, MetricsFile& metrics, const osg::Vec3d& centre,
                     double span)
{
    AimAt(run, ViewKind::Projected, centre, span);
    run.capture(ViewKind::Projected);
    const FrameTimes times = TimeRotation(run, [&](int step, const QImage& frame) {
        if (step == TimedFrames - 1)
            frame.save(SideFilePath(QString(".rotation-%1.png").arg(span)));
    });
    metrics.write(QString("rotation_span=%1 synchronized_frame_readback_ms p50=%2 p95=%3 max=%4")
                      .arg(span)
                      .arg(times.median)
                      .arg(times.p95)
                      .arg(times.longest));
}

} // namespace

void RunBrowseScenario(const SelfTestRun& run, SingleSample& sample)
{
    const osg::Vec3d centre = MiddlePointOf(*sample.layer->directStore);
    CheckBrowsing(run, sample, centre);
    for (const double span : TimedSpans)
        MeasureRotation(run, sample.metrics, centre, span);
}

} // namespace Terrolan
