#include "flightlayers/FlightLayerAdjustmentWorkbench.h"
#include "flightlayers/FlightLayerAnalysisWorkflow.h"
#include "flightlayers/FlightLayerPresentation.h"
#include "forms/Choosers.h"
#include "forms/Questions.h"
#include "text/Utf8.h"

#include <QDir>
#include <QMessageBox>
#include <QStandardPaths>

namespace Terrolan {
namespace {

using namespace JqDomain;
using DeVozWorkflow::FlightLayerAnalysisWorkflow;
using Self = FlightLayerAdjustmentWorkbench;

QString CacheFolder(const QString& name)
{
    return QDir(QStandardPaths::writableLocation(QStandardPaths::CacheLocation)).filePath(name);
}

} // namespace

template <class Work, class Result>
void FlightLayerAdjustmentWorkbench::startRun(Work work, void (Self::*finish)(Result))
{
    m_monitor->progress->setValue(0);
    m_lastProgressMessage.clear();
    m_job.start(
        [this, work](const JqShared::JobControl& control) {
            return work(
                [&](const FlightLayerAnalysisProgress& progress) {
                    control.post([=, this] { updateProgress(progress); });
                },
                control.canceled);
        },
        [this, finish](Result result) {
            m_monitor->progress->setValue(result.success ? 100 : 0);
            if (result.message != m_lastProgressMessage)
                m_monitor->appendLog(ToQString(result.message));
            (this->*finish)(std::move(result));
        });
}

void FlightLayerAdjustmentWorkbench::updateProgress(const FlightLayerAnalysisProgress& progress)
{
    m_monitor->progress->setValue(progress.percent);
    if (!m_job.isCanceling())
        m_monitor->status->setText(ProgressText(progress));
    if (std::exchange(m_lastProgressMessage, progress.message) != progress.message)
        m_monitor->appendLog(ToQString(progress.message));
}

void FlightLayerAdjustmentWorkbench::cancelCurrentTask()
{
    m_job.cancel();
    updateControls();
    m_monitor->status->setText("正在取消，请稍候...");
    m_monitor->appendLog("已请求取消单架次分析。");
}

void FlightLayerAdjustmentWorkbench::chooseProjectDirectory()
{
    const QString folder =
        RoVuzizUi::ChooseFolder(this, {.title = "选择点云目录或大疆智图项目目录",
                                       .key = "FlightLayerAnalysis.TerraProject"});
    if (folder.isEmpty())
        return;
    startOver(folder);
    m_project->detail->setText("正在递归检查 LAS、航迹和已有 JLAS...");
    m_monitor->status->setText("正在发现点云目录和智图项目...");
    m_monitor->appendLog("开始发现点云目录：" + folder);
    startRun(
        [path = folder.toStdString()](auto... callbacks) {
            return FlightLayerAnalysisWorkflow().DiscoverProject(path, callbacks...);
        },
        &Self::finishDiscovery);
}

void FlightLayerAdjustmentWorkbench::finishDiscovery(TerraProjectDiscoveryResult result)
{
    if (!result.success) {
        m_monitor->status->setText(result.canceled ? "项目发现已取消" : "项目发现失败");
        m_project->detail->setText(ToQString(result.message));
        if (!result.canceled)
            QMessageBox::warning(this, "项目发现失败", ToQString(result.message));
        return;
    }
    m_discovery = std::move(result);
    for (const std::string& warning : m_discovery.warnings)
        m_monitor->appendLog("警告：" + ToQString(warning));
    for (const TerraSortie& sortie : m_discovery.sorties)
        m_project->sorties->addItem(ToQString(sortie.label));
    showProjectOverview();
    m_monitor->status->setText(QString("发现 %1 个实际架次、%2 个 LAS/LAZ，正在准备 JLAS...")
                                   .arg(m_discovery.sorties.size())
                                   .arg(m_discovery.lasFiles.size()));
    loadOrBuildDirectoryPackage();
}

void FlightLayerAdjustmentWorkbench::loadOrBuildDirectoryPackage()
{
    const QString folder = ToQString(m_discovery.projectRoot),
                  own = DeVozWorkflow::OwnPackagePath(m_discovery);
    if (!QFileInfo(folder).isDir())
        return m_monitor->status->setText("点云目录不可用，无法建立 JLAS");
    const QStringList candidates = DeVozWorkflow::PackageCandidates(m_discovery);
    QString existing = candidates.size() > 1
                           ? RoVuzizUi::ChooseOpenFile(this, {.title = "选择要加载的 JLAS 点云集合",
                                                              .filter = "JLAS 点云集合 (*.jlas)",
                                                              .fallback = folder})
                           : candidates.value(0);
    if (existing.isEmpty() && !candidates.isEmpty())
        return m_monitor->status->setText("未选择 JLAS，目录加载已取消");
    if (!existing.isEmpty() && existing == ToQString(m_discovery.outdatedPackage)) {
        const auto rebuilds = RoVuzizUi::AskYesOrNo(
            this, "点云分块有变化",
            QString("目录中的点云分块与建立 %1 时不同：有增减，或修改时间变了。\n\n"
                    "要按现在的分块重新建立吗？")
                .arg(QFileInfo(existing).fileName()),
            QMessageBox::No, {"重新建立", "使用旧的点云"});
        if (!rebuilds)
            return m_monitor->status->setText("目录加载已取消");
        if (*rebuilds)
            existing.clear();
    }

    m_monitor->status->setText(existing.isEmpty() ? "正在把目录中的全部 LAS 建立为一个 JLAS..."
                                                  : "正在校验并加载目录中的已有 JLAS...");
    m_monitor->appendLog(QString("目录 JLAS：%1；来源 LAS %2 个")
                             .arg(existing.isEmpty() ? own : existing,
                                  QString::number(m_discovery.lasFiles.size())));
    const DeVozWorkflow::DirectoryPackageRequest request{
        existing.toStdString(),
        {m_discovery.lasFiles, own.toStdString(), CacheFolder("jqc-build").toStdString()}};
    startRun(
        [request](auto... callbacks) {
            return DeVozWorkflow::OpenDirectoryPackage(request, callbacks...);
        },
        &Self::finishDirectoryPackage);
}

void FlightLayerAdjustmentWorkbench::finishDirectoryPackage(DeVozWorkflow::DirectoryPackage package)
{
    m_package = package.info;
    updateSortieSummary();
    if (!package.success) {
        m_monitor->status->setText(package.canceled ? "JLAS 建立或加载已取消"
                                                    : "JLAS 建立或加载失败");
        if (!package.canceled)
            QMessageBox::warning(this, "JLAS 加载失败", ToQString(package.message));
        return;
    }
    m_pictures->view->setPackagePreview(m_package.Bounds(), package.overview.points);
    m_monitor->appendLog(ToQString(package.overview.message));
    m_monitor->status->setText(QString("JLAS 已加载：%1 个 LAS，显示 %2 个金字塔点")
                                   .arg(m_package.sources.size())
                                   .arg(package.overview.points.size()));
}

void FlightLayerAdjustmentWorkbench::startAnalysis()
{
    const TerraSortie* sortie = chosenSortie();
    if (!sortie) {
        QMessageBox::warning(this, "输入不完整", "请先选择大疆智图项目并等待架次发现完成。");
        return;
    }
    // With the folder's package the analysis writes nothing, and so needs no folder to work in.
    const FlightLayerAnalysisRequest request{.projectPath = m_discovery.folderPath,
                                             .sortieId = sortie->id,
                                             .lasFiles = sortie->lasFiles,
                                             .jlasPath = m_package.path,
                                             .sbetFiles = sortie->sbetFiles,
                                             .smrmsgFiles = sortie->smrmsgFiles,
                                             .gridSize = m_project->gridSize->value()};
    forgetAnalysis("正在分析...");
    m_results->resources->setText("正在读取当前电脑资源...");
    m_monitor->appendLog(QString("开始单架次重叠分层分析：%1；候选瓦片 %2 个；复用 JLAS %3")
                             .arg(ToQString(sortie->label),
                                  QString::number(sortie->lasFiles.size()),
                                  ToQString(m_package.path)));
    startRun(
        [request](auto... callbacks) {
            return FlightLayerAnalysisWorkflow().Analyze(request, callbacks...);
        },
        &Self::finishAnalysis);
}

void FlightLayerAdjustmentWorkbench::finishAnalysis(FlightLayerAnalysisResult result)
{
    m_monitor->status->setText(result.success    ? "诊断完成（未修改点云）"
                               : result.canceled ? "已取消"
                                                 : "分析失败");
    if (result.success) {
        m_analysis = std::make_shared<FlightLayerAnalysisResult>(std::move(result));
        return showAnalysisResult();
    }
    showProjectOverview();
    m_results->reset(ToQString(result.message));
    if (!result.canceled)
        QMessageBox::warning(this, "单架次分析失败", ToQString(result.message));
}

void FlightLayerAdjustmentWorkbench::startProfileExtraction(
    const FlightLayerProfileSelection& selection)
{
    m_pictures->pick->setChecked(false);
    m_monitor->status->setText("正在提取二维全量剖面...");
    m_pictures->hint->setText("正在流式读取剖面带内全部原始点...");
    m_monitor->appendLog(QString::asprintf(
        "开始提取二维剖面：起点(%.3f,%.3f)，终点(%.3f,%.3f)，总宽度%.2f米", selection.startX,
        selection.startY, selection.endX, selection.endY, selection.totalWidth));
    startRun(
        [analysis = m_analysis, selection](auto... callbacks) {
            return FlightLayerAnalysisWorkflow().ExtractProfile(*analysis, selection, callbacks...);
        },
        &Self::finishProfileExtraction);
}

void FlightLayerAdjustmentWorkbench::finishProfileExtraction(
    FlightLayerProfileExtractionResult result)
{
    m_monitor->status->setText(result.success    ? "二维全量剖面完成"
                               : result.canceled ? "二维剖面提取已取消"
                                                 : "二维剖面提取失败");
    m_pictures->hint->setText(result.success    ? "已显示全部原始剖面点，可重新绘制"
                              : result.canceled ? "点击“绘制剖面线”可重新选择"
                                                : ToQString(result.message));
    if (result.success) {
        m_profileShown = true;
        m_pictures->chart->setStripProfile(std::move(result));
        updateControls();
    } else if (!result.canceled) {
        QMessageBox::warning(this, "二维剖面提取失败", ToQString(result.message));
    }
}

} // namespace Terrolan
