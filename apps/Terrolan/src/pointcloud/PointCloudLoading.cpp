// The loading half of PointCloudController: from the file chooser to a finished layer.
#include "pointcloud/PointCloudController.h"

#include "forms/BehindProgress.h"
#include "forms/Choosers.h"
#include "layers/LayerPaths.h"
#include "pointcloud/LasSources.h"
#include "pointcloud/PointCloudLoadWorker.h"
#include "shell/WorkbenchContext.h"

#include <QFileInfo>
#include <QMainWindow>
#include <QMessageBox>

namespace Terrolan {

namespace {

bool IsPackagePath(const QString& path)
{
    return DeVozIO::IsJlasPath(path.toStdString());
}

QString FolderKey(ViewKind view)
{
    return view == ViewKind::Planar ? "TerrolanPlanarPointCloudFile" : "TerrolanProjectedLasFile";
}

LayerId LayerIdOf(const QStringList& files, ViewKind view)
{
    return {view, IsPackagePath(files.front()) ? LayerKind::Jlas : LayerKind::Las,
            JoinedSource(files)};
}

} // namespace

void PointCloudController::selectPointCloudFiles(ViewKind view)
{
    const QStringList paths = RoVuzizUi::ChooseOpenFiles(
        &m_context.window,
        {view == ViewKind::Planar ? "选择加载到平面视图的点云" : "选择加载到投影三维的点云",
         "点云文件 (*.las *.laz *.jlas);;LAS/LAZ (*.las *.laz);;JLAS 点云集合 (*.jlas);;"
         "所有文件 (*.*)",
         FolderKey(view)});
    if (paths.size() > 1 && std::ranges::any_of(paths, IsPackagePath))
        QMessageBox::warning(&m_context.window, "选择无效",
                             "JLAS 点云集合只能单独打开，请不要同时选择其他文件。");
    else
        load(paths, view);
}

bool PointCloudController::load(const QStringList& paths, ViewKind view)
{
    const QStringList files = existingFiles(paths);
    if (files.isEmpty() || m_context.shutdown.isShuttingDown())
        return false;
    if (m_load.isRunning()) {
        m_context.messages.report("已有点云正在后台加载，请稍候。");
        return false;
    }
    emit profileExitRequested();

    const LayerId id = LayerIdOf(files, view);
    const QString name = LayerDisplayName(files.front());
    std::shared_ptr<PointCloudLayer> shown = findLayer(id);
    if (shown && shown->blockStream && !shown->blockStream->lastError().isEmpty())
        shown = nullptr; // has gaps

    m_context.messages.appendLog(QString("正在加载点云：%1").arg(ShownPath(files.front())));
    RoVuzizUi::ShowJobProgress(m_load, "加载点云", "正在读取点云...", m_context.window);
    m_load.start(
        [worker = PointCloudLoadWorker{files, shown, m_colorMode, view == ViewKind::Planar}](
            const JqShared::JobControl& control) {
            return worker.run(control.progress, control.canceled);
        },
        [=, this](const PointCloudLoadResult& result) {
            if (result.canceled)
                return m_context.messages.report("点云加载已取消，已有图层已保留。");
            if (!result.success)
                return reportFailedLoad(result.message);
            if (result.layer->id == id) {
                m_context.layers.setLayerVisible(id, true);
                zoomToLayer(id, name);
            } else {
                result.layer->id = id;
                result.layer->name = name;
                addLayer(result.layer);
            }
            m_context.messages.report(QString("已加载点云：%1").arg(name));
            for (const QString& remark : result.remarks)
                m_context.messages.report(remark);
            m_context.planes.compare(id);
        });
    return true;
}

// The log is usually closed, and the tip of any button replaces the status text.
void PointCloudController::reportFailedLoad(const QString& error)
{
    const QString text = QString("点云加载失败，已有图层已保留：%1").arg(error);
    m_context.messages.report(text);
    if (!m_context.window.property("pointcloudRegression").toBool())
        QMessageBox::warning(&m_context.window, "点云加载失败", text);
}

/// Cleaned, without blanks and repeats. None, after a log line, when one is missing.
QStringList PointCloudController::existingFiles(const QStringList& paths)
{
    QStringList files;
    for (const QString& given : paths) {
        const QString path = CleanLayerPath(given);
        if (path.isEmpty() || files.contains(path))
            continue;
        if (!QFileInfo(path).isFile()) {
            m_context.messages.report(QString("点云加载失败：文件不存在 %1").arg(ShownPath(path)));
            return {};
        }
        files << path;
    }
    return files;
}

} // namespace Terrolan
