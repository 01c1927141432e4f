#include "selftest/PointPickScenario.h"

#include "pointcloud/PointPicker.h"
#include "selftest/CloudChecks.h"
#include "selftest/RawPoints.h"
#include "selftest/Scenarios.h"
#include "selftest/SingleSample.h"
#include "workbench/Controllers.h"

#include <QAction>
#include <QElapsedTimer>
#include <QToolTip>

namespace Terrolan {

using enum ViewKind;

namespace {

/// Beyond both the slack of a click and the reach of a pick.
constexpr QPointF Aside(1.5 * PointPicker::Radius, 0);

bool IsAt(const auto& found, const osg::Vec3d& point)
{
    return found && osg::Vec3d(found->x, found->y, found->z) == point;
}

void Click(const SelfTestRun& run, ViewKind view, QPointF position)
{
    SendMouseEvent(run, view, QEvent::MouseButtonPress, position, Qt::LeftButton, Qt::LeftButton);
    SendMouseEvent(run, view, QEvent::MouseButtonRelease, position, Qt::LeftButton, Qt::NoButton);
}

void ShowAll(const SelfTestRun& run)
{
    for (const auto& [id, layer] : run.controllers.pointClouds.projectedPointClouds())
        run.context.layers.setLayerVisible(id, true);
}

/// The checks on one point of a layer in memory.
class PickChecks {
public:
    PickChecks(const SelfTestRun& run, const PointCloudLayer& layer)
        : m_run(run), m_input(run.context.input), m_layer(layer),
          m_point(MiddlePointOf(*layer.directStore))
    {
    }

    void aim() const { AimAtPoint(m_run, Projected, m_layer, m_point); }

    void checkRawPick(MetricsFile* metrics) const
    {
        QElapsedTimer timer;
        timer.start();
        const auto hit = m_input.pickPointCloudAt(Projected, pixel());
        if (metrics)
            metrics->write(QString("pick_ms=%1 exact=%2 layer=%3")
                               .arg(timer.elapsed())
                               .arg(int(IsAt(hit, m_point)))
                               .arg(hit ? hit->layerId.toText() : QString()));
        Require(IsAt(hit, m_point) && hit->layerId == m_layer.id, "点选坐标或图层归属错误");
    }

    void checkToolTip() const
    {
        m_input.clearPointCloudHover();
        Click(m_run, Projected, pixel());
        Require(m_input.pickedLayerId() == m_layer.id && QToolTip::text().contains(m_layer.name),
                "普通左键点击未显示图层坐标提示");
        m_run.capture(Projected).save(SideFilePath(".pick.png"));
    }

    /// Moves the camera.
    void checkDrag() const
    {
        m_input.clearPointCloudHover();
        const QPointF from = pixel(), to = from + Aside;
        const auto left = Qt::LeftButton, none = Qt::NoButton;
        SendMouseEvent(m_run, Projected, QEvent::MouseButtonPress, from, left, left);
        SendMouseEvent(m_run, Projected, QEvent::MouseMove, to, none, left);
        // The point follows the mouse, so that a release taken for a click would find it.
        m_run.capture(Projected);
        SendMouseEvent(m_run, Projected, QEvent::MouseButtonRelease, to, left, none);
        Require(m_input.pickedLayerId().isEmpty(), "拖动误触发点选择");
        m_run.capture(Projected);
    }

    void checkTools() const
    {
        Require(IsDrawnExactly(m_run, Projected, m_point), "画线未采用点云原始坐标");
        PointCloudProfileController& profile = m_run.controllers.profile;
        profile.startPointCloudProfileSelection();
        Click(m_run, Projected, pixel());
        Require(profile.profileStartPoint() == m_point, "剖面起点未捕捉原始点");
        profile.exitPointCloudProfile();
    }

    void checkSnapSwitch() const
    {
        QAction& snap = m_run.context.commands.action(Command::PointSnap);
        snap.setChecked(false);
        Require(!m_input.queryPointCloudFocusDetail(Projected, pixel()), "关闭捕捉仍改变落点");
        snap.setChecked(true);
    }

    /// Of points above one another, the highest is in front.
    void checkOverlap() const
    {
        ShowAll(m_run);
        osg::Vec3d front = m_point;
        LayerId frontId = m_layer.id;
        const JqDomain::MapExtent spot{front.x(), front.x(), front.y(), front.y()};
        for (const auto& layer : m_run.controllers.pointClouds.visibleLayers(Projected)) {
            if (!layer->directStore)
                continue;
            layer->directStore->VisitPointsInRange(spot, [&](const auto& point) {
                if (point.z > front.z()) {
                    front.z() = point.z;
                    frontId = layer->id;
                }
            });
        }
        const auto hit = m_input.pickPointCloudAt(Projected, pixel());
        Require(IsAt(hit, front) && hit->layerId == frontId, "重叠点未选择前方图层");
        ShowOnly(m_run, m_layer);
    }

    void checkReach() const
    {
        const auto beside = m_input.pickPointCloudAt(Projected, pixel() + Aside);
        Require(!IsAt(beside, m_point) && !m_input.pickPointCloudAt(Projected, {-1000, -1000}),
                "捕捉范围外仍命中点");
    }

    void checkHidden() const
    {
        m_run.context.layers.setLayerVisible(m_layer.id, false);
        Require(!m_input.pickPointCloudAt(Projected, pixel()), "拾取了隐藏层");
    }

private:
    /// Asked anew each time: the profile panel changes the view's size.
    QPointF pixel() const { return Sight(m_run, Projected).pixelOf(m_point); }

    const SelfTestRun& m_run;
    InputRouter& m_input;
    const PointCloudLayer& m_layer;
    const osg::Vec3d m_point;
};

} // namespace

bool IsPicked(const SelfTestRun& run, ViewKind view, const osg::Vec3d& point,
              const LayerId& layerId)
{
    const auto hit = run.context.input.pickPointCloudAt(view, Sight(run, view).pixelOf(point));
    return IsAt(hit, point) && hit->layerId == layerId;
}

bool IsDrawnExactly(const SelfTestRun& run, ViewKind view, const osg::Vec3d& point)
{
    run.context.commands.action(Command::DrawLine).trigger();
    Click(run, view, Sight(run, view).pixelOf(point));
    const ConstraintLineItem* line = run.controllers.drawing.unfinishedLine();
    const bool exact = line && line->points.size() == 1 && IsAt(&line->points.front(), point);
    run.context.commands.action(Command::ClearDrawing).trigger();
    return exact;
}

void CheckProjectedPointPick(const SelfTestRun& run, const PointCloudLayer& layer,
                             MetricsFile* metrics)
{
    if (!layer.directStore)
        return;
    run.show(Projected);
    ShowOnly(run, layer);
    const PickChecks checks(run, layer);
    checks.aim();
    checks.checkRawPick(metrics);
    checks.checkToolTip();
    checks.checkDrag();
    checks.aim();
    checks.checkTools();
    checks.checkSnapSwitch();
    if (run.controllers.pointClouds.projectedPointClouds().size() == 2)
        checks.checkOverlap();
    checks.checkReach();
    checks.checkHidden();
    ShowAll(run);
    run.context.input.clearPointCloudHover();
}

void RunPointPickScenario(const SelfTestRun& run, SingleSample& sample)
{
    CheckProjectedPointPick(run, *sample.layer, &sample.metrics);
}

} // namespace Terrolan
