#include "profile/PointCloudProfileController.h"

#include "planar/OsgPlanarWidget.h"
#include "pointcloud/PointCloudController.h"
#include "pointcloud/PointCloudPickController.h"
#include "profile/PointCloudProfilePanel.h"
#include "projected/Projected3DWidget.h"
#include "projected/ProjectedConstraintLines.h"
#include "shell/WorkbenchContext.h"
#include "text/Utf8.h"

#include <QDoubleSpinBox>
#include <QMainWindow>
#include <QMessageBox>

namespace Terrolan {

using namespace JqDomain;
using enum ViewKind;

namespace {

constexpr double ShortestLine = 0.01;
constexpr double BandLift = 0.5; // above the points of the projected view
const osg::Vec4f BandColor(1, 0.88f, 0.08f, 1);
const osg::Vec4f UsualLineColor(1, 0.08f, 0.08f, 1);

double PlanDistance(const osg::Vec3d& a, const osg::Vec3d& b)
{
    return std::hypot(b.x() - a.x(), b.y() - a.y());
}

} // namespace

PointCloudProfileController::PointCloudProfileController(WorkbenchContext& context,
                                                         PointCloudController& clouds,
                                                         PointCloudPickController& picking)
    : m_context(context), m_clouds(clouds), m_picking(picking), m_panel(new PointCloudProfilePanel)
{
    using Self = PointCloudProfileController;
    context.views.setProfilePanel(m_panel);
    context.commands.bind(Command::PointCloudProfile,
                          [this] { startPointCloudProfileSelection(); });
    context.input.addTool(ToolRule::Profile,
                          {.handle = [this](const ViewEvent& event) { return handle(event); },
                           .placesPoints = [this] { return isSelecting(); }});
    context.shutdown.addJob(ShutdownJob::ProfileQuery, m_job);

    connect(&context.views, &ViewArea::profileExitRequested, this, &Self::exitPointCloudProfile);
    connect(&clouds, &PointCloudController::profileExitRequested, this,
            &Self::exitPointCloudProfile);
    connect(&clouds, &PointCloudController::colorModeChanged, this,
            &Self::applyPointCloudProfileStyle);
    connect(&clouds, &PointCloudController::pointSizeChanged, this,
            &Self::applyPointCloudProfileStyle);
    connect(&picking, &PointCloudPickController::sourcesChanged, this,
            &Self::updatePointCloudProfileActionState);
    connectPanel();
    updatePointCloudProfileActionState();
}

void PointCloudProfileController::connectPanel()
{
    using Self = PointCloudProfileController;
    using Panel = PointCloudProfilePanel;
    connect(m_panel, &Panel::redrawRequested, this, &Self::beginPointCloudProfileSelection);
    connect(m_panel, &Panel::clearRequested, this, &Self::clearPointCloudProfile);
    connect(m_panel, &Panel::closeRequested, this, &Self::exitPointCloudProfile);
    connect(&m_panel->widthBox(), &QDoubleSpinBox::valueChanged, this, &Self::drawBand);
    // The box also says so whenever it loses the focus, for instance to a failure's message box.
    connect(&m_panel->widthBox(), &QDoubleSpinBox::editingFinished, this, [this] {
        if (m_panel->widthBox().value() != m_extractedWidth)
            startPointCloudProfileExtraction();
    });
}

bool PointCloudProfileController::isOn() const
{
    return m_context.views.isProfileMode() && !m_context.shutdown.isShuttingDown();
}

bool PointCloudProfileController::hasPointCloudProfileSource(ViewKind view) const
{
    return !m_picking.sources(view).empty();
}

void PointCloudProfileController::updatePointCloudProfileActionState()
{
    m_context.commands.setEnabled(Command::PointCloudProfile, chooseView().has_value());
}

std::optional<ViewKind> PointCloudProfileController::chooseView() const
{
    const ViewArea& views = m_context.views;
    const ViewKind inUse = views.profileView().value_or(views.isDualView() ? views.lastUsedView()
                                                                           : views.currentView());
    const ViewKind preferred = inUse == Planar ? Planar : Projected;
    for (const ViewKind view : {preferred, preferred == Planar ? Projected : Planar})
        if (hasPointCloudProfileSource(view))
            return view;
    return std::nullopt;
}

void PointCloudProfileController::startPointCloudProfileSelection()
{
    using enum ToolRule;
    for (const ToolRule tool : {GlobeDrawing, BuildingPolygon, ConstraintLines})
        if (m_context.input.isToolActive(tool))
            return m_context.messages.showStatus("请先结束当前绘制或框选操作");
    const auto view = chooseView();
    if (!view) {
        QMessageBox::information(&m_context.window, "点云剖面",
                                 "请先在平面或投影三维视图加载点云。");
        return;
    }
    m_view = *view;
    m_context.views.enterProfileMode(m_view);
    beginPointCloudProfileSelection();
    m_context.messages.appendLog(m_view == Planar ? "已在平面点云视图开启剖面查询。"
                                                  : "已在投影三维点云视图开启剖面查询。");
}

void PointCloudProfileController::beginPointCloudProfileSelection()
{
    if (!isOn())
        return;
    reset(Line::AwaitingStart);
    applyPointCloudProfileStyle();
    m_panel->setPrompt("请在点云视图中选择剖面起点");
    m_context.messages.showStatus("点云剖面：请选择起点");
}

void PointCloudProfileController::clearPointCloudProfile()
{
    if (!isOn())
        return;
    reset(Line::None);
    m_panel->setPrompt("已清除；点击“重新绘制”开始新查询");
}

void PointCloudProfileController::exitPointCloudProfile()
{
    if (!isOn())
        return;
    reset(Line::None);
    m_context.views.leaveProfileMode();
    m_context.messages.showStatus("已关闭点云剖面并恢复原视图");
}

void PointCloudProfileController::reset(Line line)
{
    cancelPointCloudProfileExtraction();
    m_panel->clearProfile();
    setLine(line);
}

void PointCloudProfileController::setLine(Line line)
{
    m_line = line;
    m_rightPress.reset();
    for (const ViewKind view : {Planar, Projected})
        m_context.views.window(view)->unsetCursor();
    if (isSelecting())
        m_context.views.window(m_view)->setCursor(Qt::CrossCursor);
    else
        m_context.input.clearPointCloudHover();
    drawBand();
}

std::optional<osg::Vec3d> PointCloudProfileController::profileStartPoint() const
{
    if (m_line != Line::AwaitingEnd && m_line != Line::Ready)
        return std::nullopt;
    return m_start;
}

std::vector<Polyline> PointCloudProfileController::profileBandPolylines() const
{
    const double length = PlanDistance(m_start, m_end);
    if (!profileStartPoint() || length < 0.001)
        return {};
    const osg::Vec3d lift(0, 0, m_view == Projected ? BandLift : 0);
    const osg::Vec3d from = m_start + lift, to = m_end + lift;
    const osg::Vec3d side = osg::Vec3d(from.y() - to.y(), to.x() - from.x(), 0) *
                            (m_panel->widthBox().value() / 2 / length);
    return {{from, to},
            {from + side, to + side},
            {from - side, to - side},
            {from - side, from + side},
            {to - side, to + side}};
}

void PointCloudProfileController::drawBand()
{
    if (!isOn())
        return;
    const auto draw = [this](auto& overlay, ViewKind view) {
        overlay.setConstraintLineColor(m_line == Line::None ? UsualLineColor : BandColor);
        overlay.setConstraintLines(
            view == m_view ? profileBandPolylines() : std::vector<Polyline>(), {}, {}, {}, -1, -1);
        overlay.setConstraintLinesVisible(true);
        m_context.views.window(view)->update();
    };
    draw(m_context.views.view<OsgPlanarWidget>().scene().vectors(), Planar);
    draw(m_context.views.view<Projected3DWidget>().lines(), Projected);
}

bool PointCloudProfileController::handle(const ViewEvent& event)
{
    if (!isOn() || event.view != m_view)
        return false;
    if (!isSelecting()) {
        watchForRightClick(event);
        return false;
    }
    if (event.type == ViewEvent::Press)
        return handlePointCloudProfileClick(event);
    // The middle button goes on moving the camera, so that a far end can be reached.
    if (event.type != ViewEvent::Move || m_line != Line::AwaitingEnd ||
        event.buttons.testFlag(Qt::MiddleButton))
        return false;
    if (const auto point = pointAt(event.position)) {
        m_end = *point;
        drawBand();
    }
    return true;
}

bool PointCloudProfileController::handlePointCloudProfileClick(const ViewEvent& event)
{
    if (event.button == Qt::RightButton)
        beginPointCloudProfileSelection();
    else if (event.button != Qt::LeftButton)
        return false;
    else if (const auto point = pointAt(event.position))
        acceptProfilePoint(*point);
    else
        m_context.messages.showStatus(m_view == Planar ? "当前位置未拾取到平面坐标"
                                                       : "当前位置未拾取到点云点");
    return true;
}

// Once no line is being drawn, a drag with the right button belongs to the camera again.
void PointCloudProfileController::watchForRightClick(const ViewEvent& event)
{
    if (m_rightPress && !IsWithinClick(*m_rightPress, event.position))
        m_rightPress.reset();
    if (event.button != Qt::RightButton)
        return;
    if (event.type == ViewEvent::Press)
        m_rightPress = event.position;
    else if (m_rightPress)
        beginPointCloudProfileSelection();
}

std::optional<osg::Vec3d> PointCloudProfileController::pointAt(QPointF position) const
{
    if (const auto snapped = m_context.input.queryPointCloudFocusDetail(m_view, position))
        return osg::Vec3d(snapped->x, snapped->y, snapped->z);
    if (m_view == Projected)
        return m_context.views.view<Projected3DWidget>().pickSurfacePoint(position);
    if (const auto onMap = m_context.views.view<OsgPlanarWidget>().screenToMap(position))
        return osg::Vec3d(*onMap, 0);
    return std::nullopt;
}

void PointCloudProfileController::acceptProfilePoint(const osg::Vec3d& point)
{
    if (!isSelecting())
        return;
    if (m_line == Line::AwaitingStart) {
        m_start = m_end = point;
        setLine(Line::AwaitingEnd);
        m_panel->setPrompt("已选择起点，请选择剖面终点；右键可重选");
        m_context.messages.showStatus("点云剖面：请选择终点");
    } else if (PlanDistance(m_start, point) < ShortestLine) {
        m_context.messages.showStatus("剖面线过短，请选择距离起点更远的位置");
    } else {
        m_end = point;
        setLine(Line::Ready);
        startPointCloudProfileExtraction();
    }
}

std::vector<ProfileSource> PointCloudProfileController::profileSources(ViewKind view) const
{
    std::vector<ProfileSource> sources;
    for (const PointCloudSource& cloud : m_picking.sources(view)) {
        ProfileSource& source = sources.emplace_back();
        source.request = {m_start.x(), m_start.y(), m_end.x(), m_end.y(),
                          m_panel->widthBox().value()};
        source.store = cloud.store;
        if (cloud.store)
            source.request.lasFiles = cloud.store->Sources();
        else
            source.request.packagePath = ToUtf8StdString(cloud.packagePath);
        if (view == Projected)
            source.colorIndex = cloud.colorIndex;
    }
    return sources;
}

void PointCloudProfileController::startPointCloudProfileExtraction()
{
    if (!isOn() || m_line != Line::Ready)
        return;
    m_extractedWidth = m_panel->widthBox().value();
    auto sources = profileSources(m_view);
    if (sources.empty()) {
        QMessageBox::warning(&m_context.window, "点云剖面", "当前点云数据源已不可用。");
        return exitPointCloudProfile();
    }
    cancelPointCloudProfileExtraction();
    m_panel->showProgress(0);
    m_panel->setPrompt("正在提取剖面带内全部点（优先使用空间索引）...");
    std::vector<PointCloudProfilePanel::LegendEntry> legend;
    if (m_view == Projected)
        for (const PointCloudSource& cloud : m_picking.sources(m_view))
            legend.push_back({cloud.name, cloud.colorIndex});
    m_panel->setLegend(legend);

    m_job.start(
        [this, sources = std::move(sources)](const JqShared::JobControl& control) {
            const auto report = [&](const PointCloudPackageProgress& progress) {
                control.post([this, progress] { showProgress(progress); });
            };
            return ProfileExtractionTask(sources, report, control.canceled);
        },
        [this](const PointCloudProfileResult& result) { handlePointCloudProfileResult(result); });
}

void PointCloudProfileController::cancelPointCloudProfileExtraction()
{
    m_job.abandon();
    m_job.waitForFinished();
    m_panel->hideProgress();
}

void PointCloudProfileController::showProgress(const PointCloudPackageProgress& progress)
{
    m_panel->showProgress(progress.percent);
    if (!progress.message.empty())
        m_panel->setPrompt(ToQString(progress.message));
}

void PointCloudProfileController::handlePointCloudProfileResult(
    const PointCloudProfileResult& result)
{
    m_panel->hideProgress();
    if (result.canceled)
        return m_panel->setPrompt("点云剖面查询已取消");
    const QString message = ToQString(result.message);
    m_panel->setPrompt(message);
    if (!result.success) {
        m_context.messages.appendLog(QString("点云剖面查询失败：%1").arg(message));
        QMessageBox::warning(&m_context.window, "点云剖面查询失败", message);
        return;
    }
    applyPointCloudProfileStyle();
    m_panel->showProfile(result);
    m_context.messages.appendLog(message);
    m_context.messages.showStatus("点云二维剖面已生成");
}

void PointCloudProfileController::applyPointCloudProfileStyle()
{
    const auto planar = m_picking.sources(Planar);
    const PointCloudSource cloud = planar.empty() ? PointCloudSource() : planar.front();
    m_panel->chart().setProfileContext(m_view == Projected ? JqAlgorithm::ColorBySource
                                                           : m_clouds.colorMode(),
                                       cloud.hasRgb, cloud.bounds.minZ, cloud.bounds.maxZ);
    m_panel->chart().setPointSize(m_clouds.pointSize());
}

} // namespace Terrolan
