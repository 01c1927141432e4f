#include "gnss/GnssProcessingService.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/ProcessingSettingsCheck.h"
#include "gnss/baselines/WorkerProcess.h"
#include "gnss/baselines/WorkerRequest.h"
#include "gnss/results/ResidualPlotReader.h"
#include "gnss/store/ProjectFolder.h"
#include "gnss/store/TemporaryPaths.h"
#include "text/Utf8.h"

#include <QDir>
#include <QFile>

namespace JqService {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;
using JqShared::CancelCallback;

namespace {

constexpr char CanceledText[] = "已取消残差读取";

/// In the run's own folder until a save has filed it.
QString StoredPlotPath(const Project& project, const BaselineTask& task)
{
    if (task.outputKey.empty())
        return ToQString(task.outputDirectory + "/residual-plot.json");
    return ProjectFolder(project.projectFilePath)
        .Path(ToQString("residuals/" + task.outputKey + ".residual-plot.json"));
}

QJsonObject ArcPlotRequest(const Project& project, const BaselineTask& task)
{
    const ObservationFile* base = FindObservationFile(project, task.fromFile);
    const ObservationFile* rover = FindObservationFile(project, task.toFile);
    Require(base && rover && !base->cacheId.empty() && !rover->cacheId.empty(),
            "缺少双站观测缓存，无法生成卫星时段图");
    QJsonObject request = NewWorkerRequest("observation-plot");
    AddCacheLocations(request, project);
    request["taskId"] = ToQString(task.id);
    request["startGps"] = task.startGps;
    request["endGps"] = task.endGps;
    request["interval"] = std::max({IntervalFloor(EffectiveProcessingSettings(project, task)),
                                    base->interval, rover->interval});
    request["baseId"] = ToQString(base->cacheId);
    request["roverId"] = ToQString(rover->cacheId);
    return request;
}

/// Beside the project, or where the system keeps such things when that is on an archive's disk.
TemporaryPathHandle CreateViewDirectory(const Project& project)
{
    constexpr char Prefix[] = "view-";
    if (QFileInfo(ToQString(project.workingDirectory)).isWritable())
        return CreateProjectWorkDirectory(project.workingDirectory, Prefix, true);
    return CreateProjectWorkDirectory(QFileInfo(QDir::tempPath()).canonicalFilePath().toStdString(),
                                      Prefix, true);
}

BaselineResidualPlot MakeArcPlot(const Project& project, const BaselineTask& task,
                                 const CancelCallback& cancel)
{
    const QJsonObject request = ArcPlotRequest(project, task);
    const auto view = CreateViewDirectory(project);
    const char* notPrepared = "无法准备卫星时段图请求";
    WriteRequestFile(ToQString(*view + "/request.json"), request, notPrepared, notPrepared);

    const WorkerAnswer answer = RunWorker({.folder = ToQString(*view),
                                           .projectFilePath = project.projectFilePath,
                                           .resultName = "plot.json",
                                           .cancelGraceMs = 3000,
                                           .notStartedText = "无法启动卫星时段图读取进程",
                                           .canceledText = CanceledText,
                                           .cancel = cancel});
    Require(answer.exitedCleanly, answer.MessageOr("读取卫星观测时段失败"));
    BaselineResidualPlot plot = ParseResidualPlot(*view + "/plot.json", cancel);
    plot.isTrajectory =
        task.hasResult && (IsRecordPointSolution(task.result) || IsTrajectorySolution(task.result));
    if (!task.hasResult)
        plot.message = "尚未解算，可先选择卫星和处理时段";
    else if (plot.isTrajectory)
        plot.message = "动态解算没有残差序列，可选择卫星和处理时段";
    else
        plot.message = "上次成果未保存完整残差序列，请重新解算后查看曲线";
    return plot;
}

} // namespace

BaselineResidualPlot GnssProcessingService::ReadResidualPlot(const Project& project,
                                                             const std::string& taskId,
                                                             const CancelCallback& cancel)
{
    BaselineResidualPlot plot;
    (void)JqShared::Attempt(&plot.message, [&] {
        JqShared::ThrowIfCanceled(cancel, CanceledText);
        const BaselineTask* task = FindBaselineTask(project, taskId);
        Require(task, "基线任务不存在");
        const QString stored = StoredPlotPath(project, *task);
        plot = !task->outputDirectory.empty() && QFile::exists(stored)
                   ? ParseResidualPlot(stored.toStdString(), cancel)
                   : MakeArcPlot(project, *task, cancel);
    });
    plot.taskId = taskId;
    return plot;
}

} // namespace JqService
