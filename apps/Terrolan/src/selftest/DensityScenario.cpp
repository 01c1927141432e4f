// From near, the projected view draws every point in sight, and a camera's query finds them all.
#include "selftest/Scenarios.h"

#include "selftest/NearView.h"
#include "selftest/SingleSample.h"
#include "shell/WorkbenchContext.h"

#include <QCoreApplication>
#include <QWheelEvent>

namespace Terrolan {

namespace {

const osg::Vec3d WheelPlace(523'360, 3'162'440, 4720);

/// Five notches bring the camera to a third of its distance.
void ZoomInByWheel(const SelfTestRun& run)
{
    ViewWindow& window = *run.context.views.window(ViewKind::Projected);
    const QPointF centre(window.width() / 2.0, window.height() / 2.0);
    for (int notch = 0; notch < 5; ++notch) {
        QWheelEvent event(centre, centre, {}, {0, 120}, Qt::NoButton, Qt::NoModifier,
                          Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&window, &event);
        run.capture(ViewKind::Projected); // input reaches the camera only inside a frame
        ProcessEventsFor(60);
    }
}

JqDomain::DirectLasQueryResult QueryCamera(const DeVozIO::DirectLasLodStore& store,
                                           const JqDomain::MapExtent& box, const Sight& sight)
{
    JqDomain::DirectLasQueryRequest request{box.minX, box.maxX, box.minY, box.maxY};
    request.maxPoints = store.PointCount();
    request.useViewFrustum = true;
    std::copy_n(sight.viewProjection().ptr(), 16, request.viewProjection.begin());
    return store.QueryRange(request);
}

void CheckView(const SelfTestRun& run, SingleSample& sample, double span)
{
    const PointCloudLayer& layer = *sample.layer;
    const Sight whenMoved(run, ViewKind::Projected);
    SettleCloud(run, ViewKind::Projected, layer);
    const NearView seen(run, ViewKind::Projected, layer);
    sample.metrics.write(QString("span=%1 raw_visible=%2 submitted_visible=%3 resident_total=%4 "
                                 "query_width=%5 query_height=%6")
                             .arg(span)
                             .arg(seen.raw.size())
                             .arg(seen.drawn)
                             .arg(sample.residentPoints)
                             .arg(seen.box.maxX - seen.box.minX)
                             .arg(seen.box.maxY - seen.box.minY));
    run.capture(ViewKind::Projected).save(SideFilePath(QString(".%1.png").arg(span)));

    const auto now = QueryCamera(*layer.directStore, seen.box, seen.sight);
    const auto scheduled = QueryCamera(*layer.directStore, seen.box, whenMoved);
    sample.metrics.write(QString("direct_now=%1 direct_scheduled=%2")
                             .arg(now.points.size())
                             .arg(scheduled.points.size()));
    const auto found = std::ranges::count_if(
        now.points, [&](const auto& point) { return seen.sight.contains(PositionOf(point)); });
    Require(now.success && found == std::ssize(seen.raw), "相机查询漏点");
    Require(seen.isComplete(),
            QString("近景原始点未全部进入显示：%1 / %2").arg(seen.drawn).arg(seen.raw.size()));
    RequireOnScreen(run, ViewKind::Projected, layer);
}

} // namespace

void RunDensityScenario(const SelfTestRun& run, SingleSample& sample, bool byWheel)
{
    for (const double span : NearSpans) {
        if (byWheel && span != NearSpans[0])
            ZoomInByWheel(run);
        else
            AimAt(run, ViewKind::Projected, byWheel ? WheelPlace : ReferencePlace, span);
        CheckView(run, sample, span);
    }
}

} // namespace Terrolan
