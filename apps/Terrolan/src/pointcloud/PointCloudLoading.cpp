// The loading half of PointCloudController: from the file chooser to a finished layer.
#include "pointcloud/PointCloudController.h"

#include "app/LastDirectory.h"
#include "forms/BehindProgress.h"
#include "forms/Choosers.h"
#include "layers/LayerIds.h"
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

bool IsUnattended(const QMainWindow& window)
{
    return window.property("pointcloudRegression").toBool();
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
    if (paths.isEmpty())
        return;
    if (std::ranges::none_of(paths, IsPackagePath))
        loadLasFiles(paths, view);
    else if (paths.size() == 1)
        loadPackage(paths, {}, view);
    else
        QMessageBox::warning(&m_context.window, "选择无效",
                             "JLAS 点云集合只能单独打开，请不要同时选择其他文件。");
}

bool PointCloudController::loadPackage(const QStringList& paths, const QString& packagePath,
                                       ViewKind view)
{
    if (view == ViewKind::Projected)
        return loadProjectedPointCloudLayer(paths, packagePath);
    const QStringList sources = preparePlanarLoad(paths);
    if (sources.isEmpty())
        return false;
    const QString package = CleanLayerPath(packagePath);
    const QString path = package.isEmpty() ? sources.front() : package;
    m_context.messages.appendLog(package.isEmpty()
                                     ? QString("正在打开 JLAS 点云集合：%1").arg(ShownPath(path))
                                     : QString("正在把 %1 个 LAS/LAZ 合并建立为：%2")
                                           .arg(sources.size())
                                           .arg(ShownPath(path)));
    startLoad(
        {.sources = sources, .asPackage = true, .packagePath = package, .withWholeView = true},
        "JLAS 点云集合", "正在检查点云来源和 JLAS 索引...",
        [this, path](auto layer, const QString& error) {
            finishPlanarPackageLoad(std::move(layer), path, error);
        });
    return true;
}

bool PointCloudController::loadLasFiles(const QStringList& paths, ViewKind view)
{
    if (view == ViewKind::Projected)
        return loadProjectedPointCloudLayer(paths, {});
    const QStringList sources = preparePlanarLoad(paths);
    if (sources.isEmpty())
        return false;
    m_context.messages.appendLog(QString("正在直接加载 %1 个 LAS/LAZ 点云...").arg(sources.size()));
    startLoad({.sources = sources}, "直接加载点云", "正在读取 LAS/LAZ 并建立内存索引...",
              std::bind_front(&PointCloudController::finishPlanarLasLoad, this));
    return true;
}

bool PointCloudController::loadProjectedPointCloudLayer(const QStringList& paths,
                                                        const QString& packagePath)
{
    if (m_context.shutdown.isShuttingDown() || isLoading())
        return false;
    const QStringList sources = existingFiles(paths);
    if (sources.isEmpty())
        return false;
    emit profileExitRequested();

    const QString package = CleanLayerPath(packagePath);
    const QString path = package.isEmpty() ? sources.front() : package;
    const bool asPackage = !package.isEmpty() || IsPackagePath(path);
    const QString id =
        asPackage ? MakeProjectedLayerId("jqc", path) : MakeProjectedLasLayerId(sources);
    std::set<std::string> keys;
    for (const QString& file : asPackage ? QStringList(path) : sources)
        keys.insert(DeVozIO::FileKey(file.toStdString()));
    if (const auto known = m_projected.find(id);
        known != m_projected.end() && known->second->fileKeys == keys) {
        m_context.layers.setLayerVisible(id, true);
        return zoomToLayer(id, LayerDisplayName(path));
    }

    m_context.messages.appendLog(QString("正在追加点云：%1").arg(ShownPath(path)));
    startLoad({sources, asPackage, package}, "加载点云", "正在读取点云...",
              [this, id, path, keys](auto layer, const QString& error) {
                  if (!layer)
                      return reportFailedAppend(error);
                  layer->id = id;
                  layer->fileKeys = keys;
                  layer->name = LayerDisplayName(path);
                  rememberFolder(path, ViewKind::Projected);
                  appendProjectedLayer(std::move(layer));
              });
    return true;
}

// The log is usually closed, and the tip of any button replaces the status text.
void PointCloudController::reportFailedAppend(const QString& error)
{
    const QString text = QString("点云加载失败，已有图层已保留：%1").arg(error);
    m_context.messages.report(text);
    if (!IsUnattended(m_context.window))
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

/// The files to load; none when the load is refused.
QStringList PointCloudController::preparePlanarLoad(const QStringList& paths)
{
    const QStringList files = existingFiles(paths);
    if (files.isEmpty() || m_context.shutdown.isShuttingDown())
        return {};
    if (isLoading()) {
        m_context.messages.report("已有点云正在后台加载，请稍候。");
        return {};
    }
    emit profileExitRequested();
    return files;
}

void PointCloudController::startLoad(PointCloudLoadWorker worker, const QString& title,
                                     const QString& text, LoadDone done)
{
    worker.colorMode = m_colorMode;
    JqShared::BackgroundJob& job = worker.asPackage ? m_packageLoad : m_lasLoad;
    RoVuzizUi::ShowJobProgress(job, title, text, m_context.window);
    job.start(
        [worker](const JqShared::JobControl& control) {
            return worker.run(control.progress, control.canceled);
        },
        [this, done = std::move(done)](PointCloudLoadResult result) {
            if (result.canceled)
                return m_context.messages.report("点云加载已取消，已有图层已保留。");
            done(std::move(result.layer), result.message);
            for (const QString& remark : result.remarks)
                m_context.messages.report(remark);
        });
}

void PointCloudController::finishPlanarPackageLoad(std::shared_ptr<PointCloudLayer> layer,
                                                   const QString& path, const QString& error)
{
    Messages& messages = m_context.messages;
    if (!layer) {
        messages.appendLog(error.isEmpty() ? QString("点云加载失败：%1").arg(ShownPath(path))
                                           : error);
        QMessageBox::warning(
            &m_context.window, "点云加载失败",
            QString("所选点云未能加载：%1\n%2").arg(ShownPath(path), error).trimmed());
        return;
    }
    showPlanarCloud(layer);
    const QString package = ShownPath(layer->sourcePath());
    messages.appendLog(
        QString("JLAS 点云集合加载完成：%1，共合并 %2 个源文件。")
            .arg(package, QString::number(layer->packageData->info().sources.size())));
    messages.showStatus(QString("已加载点云：%1").arg(package));
}

void PointCloudController::finishPlanarLasLoad(std::shared_ptr<PointCloudLayer> layer,
                                               const QString& error)
{
    Messages& messages = m_context.messages;
    if (!layer) {
        messages.appendLog(error.isEmpty() ? "点云加载失败" : error);
        QMessageBox::warning(&m_context.window, "点云加载失败",
                             error.isEmpty() ? "所选点云未能直接加载。" : error);
        return;
    }
    showPlanarCloud(layer);
    const QString path = ShownPath(layer->sourcePath());
    messages.appendLog(QString("直接点云加载完成：%1，共 %2 个源文件，%3 个总览点。")
                           .arg(path, QString::number(layer->directStore->SourceCount()),
                                QString::number(layer->directData->displayedPointCount())));
    messages.showStatus(QString("已直接加载点云：%1").arg(path));
}

void PointCloudController::rememberFolder(const QString& path, ViewKind view)
{
    if (!IsUnattended(m_context.window))
        JqShared::RememberLastDirectory(path, FolderKey(view));
}

} // namespace Terrolan
