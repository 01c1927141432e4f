#include "merge/MergeController.h"

#include "forms/Choosers.h"
#include "forms/Questions.h"
#include "merge/MergePreparation.h"
#include "merge/PointCloudMergeWorkflow.h"
#include "planar/OsgPlanarWidget.h"
#include "pointcloud/PointCloudBulk.h"
#include "pointcloud/PointCloudPickController.h"
#include "pointcloud/PointDisplayColors.h"
#include "profile/PointCloudProfileController.h"
#include "shell/WorkbenchContext.h"
#include "text/Utf8.h"

#include <QFileInfo>
#include <QMainWindow>

namespace Terrolan {

using namespace JqDomain;
using DeVozWorkflow::MergePreparation;
using JqShared::BackgroundJob;
using JqShared::JobControl;

MergeController::MergeController(WorkbenchContext& context, PointCloudPickController& picking,
                                 PointCloudProfileController& profile)
    : m_context(context), m_picking(picking), m_profile(profile),
      m_view(context.views.view<OsgPlanarWidget>()),
      m_panel(new PointCloudMergePanel(&context.window)), m_editor(context)
{
    using Self = MergeController;
    context.window.addDockWidget(Qt::RightDockWidgetArea, m_panel);
    m_panel->hide();
    context.commands.bind(Command::ChooseMergeDirectory, [this] { chooseMergeDirectory(); });
    context.commands.bind(Command::ExecuteMerge, [this] { executeMerge(); });
    context.commands.bind(Command::ClearMergeData, [this] { clearMergeData(); });
    context.shutdown.addJob(ShutdownJob::Merge, m_job);
    context.unsaved.add([this] { return describeUnsaved(); });
    connect(m_panel, &PointCloudMergePanel::chooseDirectoryRequested, this,
            &Self::chooseMergeDirectory);
    connect(m_panel, &PointCloudMergePanel::executeMergeRequested, this, &Self::executeMerge);
    connect(m_panel, &PointCloudMergePanel::clearRequested, this, &Self::clearMergeData);
    connect(m_panel, &PointCloudMergePanel::highlightChanged, this, &Self::highlightMergeTreeItem);
    connect(&m_job, &BackgroundJob::runningChanged, m_panel, &PointCloudMergePanel::setBusy);
    connect(&m_job, &BackgroundJob::progressChanged, this,
            [this](int percent, const QString& text) {
                m_panel->setProgress(percent);
                m_panel->setStatusText(text);
            });
}

void MergeController::showPanel()
{
    m_panel->show();
    m_panel->raise();
}

void MergeController::tell(const QString& status, const QString& logLine)
{
    m_panel->setStatusText(status);
    m_panel->appendLog(logLine);
}

void MergeController::chooseMergeDirectory()
{
    showPanel();
    if (isBusy())
        return;
    if (const QString folder = RoVuzizUi::ChooseFolder(
            &m_context.window,
            {.title = "选择包含 LAS/LAZ 与 SBET 航迹的目录", .key = "PointCloudMerge.Directory"});
        !folder.isEmpty() && mayForgetFlights())
        scanMergeDirectory(folder);
}

void MergeController::scanMergeDirectory(const QString& folder)
{
    forgetFlights(); // the panel never shows one folder and merges another
    m_panel->setDirectory(folder);
    const auto request = DeVozWorkflow::FindFlightFiles(folder);
    if (request.pointCloudPaths.size() < 2)
        return tell("至少需要两个 LAS/LAZ 文件。", "目录识别失败：至少需要两个 LAS/LAZ 文件。");
    if (request.sbetPaths.empty())
        return tell("未找到 SBET 航迹文件。", "目录识别失败：未找到 *_sbet.out 航迹文件。");
    tell("正在识别点云与航迹文件...", "开始识别点云与航迹文件。");
    m_job.start(
        [request](const JobControl& control) {
            return DeVozWorkflow::PrepareMerge(request, control.progress, control.canceled);
        },
        [this](const MergePreparation& prepared) { finishGenerateMergeBoundaries(prepared); });
}

void MergeController::finishGenerateMergeBoundaries(const MergePreparation& prepared)
{
    m_sources = prepared.sources;
    m_panel->setSources(m_sources, prepared.success);
    m_panel->setProgress(prepared.success ? 100 : 0);
    const QString message = ToQString(prepared.message);
    tell(prepared.success    ? "分界多边形已生成，可在二维视图中编辑。"
         : prepared.canceled ? "已取消。"
                             : message,
         message);
    if (!prepared.success)
        return;

    m_context.views.setCurrentView(ViewKind::Planar);
    m_editor.setModel(prepared.model);
    auto all = PointCloudBounds::Empty();
    if (prepared.store)
        all = buildMergePointCloudOverlay(*prepared.store);
    else
        m_panel->appendLog(ToQString(prepared.storeError));
    for (const auto& polygon : polygons())
        for (const CoordinatePoint& corner : polygon.ring)
            all.Include(corner.x, corner.y, 0);
    m_view.fitExtent(all.Range());
    m_context.views.reportCameraMoved(ViewKind::Planar);
    m_picking.setMergeStore(prepared.store);
}

/// Gives where the points are, but for stray ones.
PointCloudBounds
MergeController::buildMergePointCloudOverlay(const DeVozIO::DirectLasLodStore& store)
{
    using namespace JqAlgorithm;
    const auto overview = store.QueryOverview(200000).points;
    const bool coloured =
        store.AllHaveColour() && std::ranges::any_of(overview, [](const auto& point) {
            return point.red || point.green || point.blue;
        });
    std::vector<osg::Vec3d> positions;
    std::vector<osg::Vec3f> colors;
    std::vector<int> sources;
    for (const PointCloudPackagePoint& point : overview) {
        const auto [red, green, blue] =
            PointDisplayColor({TrueColor, coloured, store.Bounds().minZ, store.Bounds().maxZ},
                              PointDisplayAttributes::Of(point), point.z);
        positions.emplace_back(point.x, point.y, point.z);
        colors.emplace_back(red, green, blue);
        sources.push_back(point.sourceIndex);
    }
    const PointCloudBounds bulk = BulkOf(positions, store.Bounds());
    m_view.scene().points().setPlanarPointCloudOverlay(std::move(positions), std::move(colors),
                                                       std::move(sources));
    return bulk;
}

void MergeController::highlightMergeTreeItem(const QString& sourceId, MergeTreeItemKind kind)
{
    const std::string id = sourceId.toStdString();
    const auto source = std::ranges::find(m_sources, id, &PointCloudMergeSource::sourceId);
    m_view.scene().points().setHighlightedPointCloudSource(kind == MergeTreeItemKind::PointCloud &&
                                                                   source != m_sources.end()
                                                               ? source - m_sources.begin()
                                                               : -1);
    m_view.scene().merge().setMergeHighlightName(id, kind == MergeTreeItemKind::BoundaryPolygon,
                                                 kind == MergeTreeItemKind::Trajectory);
    m_view.update();
}

void MergeController::executeMerge()
{
    showPanel();
    if (isBusy())
        return;
    const QString output = m_panel->outputPath();
    if (output.isEmpty())
        return m_panel->setStatusText("请先选择复核文件输出路径。");
    if (QFileInfo::exists(output))
        return m_panel->setStatusText("输出文件已存在，请选择新的路径。");
    if (m_sources.empty())
        return m_panel->setStatusText("请先选择目录并识别。");
    m_panel->setOutputPath(output);
    m_panel->setProgress(0);
    tell("正在后台执行点云合并...", "开始点云阶梯接边合并。");
    const PointCloudMergeRequest request{.sources = m_sources,
                                         .outputReviewFilePath = output.toStdString(),
                                         .boundaryPolygons = polygons()};
    m_job.start(
        [request](const JobControl& control) {
            return DeVozWorkflow::PointCloudMergeWorkflow::Merge(
                request,
                [&](const auto& report) { control.progress(report.percent, report.message); },
                control.canceled);
        },
        [this](const PointCloudMergeResult& result) { finishMerge(result); });
}

void MergeController::finishMerge(const PointCloudMergeResult& result)
{
    const QString message = ToQString(result.message);
    if (result.success)
        m_editor.markMerged();
    m_panel->setProgress(result.success ? 100 : 0);
    tell(result.success    ? "合并完成。" + ToQString(result.warning)
         : result.canceled ? "已取消。"
                           : "合并失败。",
         message);
    if (!result.canceled)
        m_context.messages.appendLog((result.success ? "点云合并完成：" : "点云合并失败：") +
                                     message);
}

void MergeController::clearMergeData()
{
    showPanel();
    if (isBusy())
        return m_job.cancel();
    if (!mayForgetFlights())
        return;
    forgetFlights();
    m_panel->setDirectory({});
    m_panel->setOutputPath({});
    tell("等待选择目录", "已清除合并数据。");
}

QString MergeController::describeUnsaved() const
{
    return m_editor.hasCorrections() ? "改过而未合并的分界多边形" : "";
}

bool MergeController::mayForgetFlights() const
{
    return RoVuzizUi::MayDiscard(&m_context.window, "点云合并", {describeUnsaved()});
}

void MergeController::forgetFlights()
{
    if (m_context.views.profileView() == ViewKind::Planar)
        m_profile.exitPointCloudProfile();
    m_sources.clear();
    m_panel->setSources({}, false);
    m_panel->setProgress(0);
    m_view.scene().points().clearPointCloudOverlay();
    m_editor.setModel({});
    m_picking.setMergeStore(nullptr);
}

} // namespace Terrolan
