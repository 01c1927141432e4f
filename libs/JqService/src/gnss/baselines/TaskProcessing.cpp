#include "gnss/baselines/TaskProcessing.h"

#include "GuardInPlace.h"
#include "gnss/GnssProcessingService.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/SolutionAcceptance.h"
#include "gnss/baselines/TaskSignatures.h"
#include "gnss/baselines/TaskSolution.h"
#include "gnss/baselines/WorkerProcess.h"
#include "gnss/baselines/WorkerRequest.h"
#include "gnss/store/ProcessingDirectory.h"
#include "text/Utf8.h"

#include <QDir>
#include <QFile>
#include <QJsonArray>
#include <QScopeGuard>

#include <span>

namespace JqService {

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;
using JqShared::CancelCallback;
using JqShared::ProgressCallback;
using JqShared::ReportProgress;

namespace Gnss {
namespace {

constexpr char CanceledText[] = "已取消";

/// Where a later task of a group finds its point. The folder is empty when the first task of the
/// group never got as far as a run.
struct BatchSource {
    QString folder;
    ObservationSignatureCache& signatures;
};

/// What the worker has unpacked from the caches for itself is large, and of no use afterwards.
void RemoveWorkerInputs(QDir folder)
{
    const QStringList patterns{"*.obs", "nav*", "precise*", "receiver.atx", "satellite.atx"};
    for (const QString& name : folder.entryList(patterns, QDir::Files))
        folder.remove(name);
}

WorkerAnswer SolveWithWorker(const TaskInputs& inputs, const QString& folder,
                             const CancelCallback& cancel, const ProgressCallback& progress)
{
    const auto tidy = qScopeGuard([&] { RemoveWorkerInputs(folder); });
    const char* startedText = inputs.kind == TaskKind::Static ? "已启动 RTKLIB" : "已启动动态 PPK";
    WorkerProgress last;
    return RunWorker({.folder = folder,
                      .projectFilePath = inputs.project.projectFilePath,
                      .outputLogName = "worker.log",
                      .errorLogName = "worker-errors.log",
                      .cancelGraceMs = 12000,
                      .notStartedText = "无法启动 Gorvath.exe：",
                      .canceledText = CanceledText,
                      .cancel = cancel,
                      .started = [&] { ReportProgress(progress, 10, startedText); },
                      .poll = [&] { PollWorkerProgress(folder, last, progress); }});
}

WorkerAnswer TakeFromBatch(const QString& source, const QDir& folder)
{
    const auto copy = [&](const QString& name) {
        return QFile::copy(source + '/' + name, folder.filePath(name));
    };
    Require(!source.isEmpty() && copy("result.json"), "批量记录点成果缺失");
    for (const QString name : {"solution.pos", "effective.conf", "ambiguities.json",
                               "ppk-timing.json", "diagnostics-ppk-residuals.csv"})
        Require(!QFile::exists(source + '/' + name) || copy(name), "批量记录点资料复制失败");
    QFile::copy(source + "/../trajectory.pos", folder.filePath("trajectory.pos"));
    return ReadWorkerAnswer(folder.filePath("result.json"));
}

/// Under names that the project's save files with the logs.
void KeepBatchDiagnostics(const QJsonObject& result, const QDir& folder)
{
    if (result[u"engine"] != JqAlgorithm::Gnss::PpkBatchEngine || result[u"success"].toBool())
        return;
    WriteRequestFile(folder.filePath("diagnostics-ppk-result.json"), result);
    QFile::copy(folder.filePath("ambiguities.json"),
                folder.filePath("diagnostics-ppk-ambiguities.json"));
}

/// Fills `outcome` as it goes, so that a failed run still hands over its folder.
void RunTask(const Project& project, const CancelCallback& cancel, const ProgressCallback& progress,
             const BatchSource* batch, BaselineProcessingResult& outcome)
{
    ReportProgress(progress, 0, "准备输入");
    JqShared::ThrowIfCanceled(cancel, CanceledText);
    const TaskInputs inputs = CollectTaskInputs(project, outcome.taskId);
    const auto signature = [&] {
        return batch ? TaskInputSignature(project, inputs.task, batch->signatures)
                     : TaskInputSignature(project, inputs.task);
    };

    outcome.directory = AcquireProcessingDirectory(project, outcome.taskId);
    outcome.directoryPath = *outcome.directory;
    outcome.inputSignature = signature();
    const QString folder = ToQString(outcome.directoryPath);
    QJsonObject request = PrepareTaskRequest(inputs, folder, outcome.inputSignature);
    // No worker reads a later task's request; listing all points in each would fill the disk.
    request["ppkOccupations"] = batch ? QJsonArray() : BatchOccupations(inputs);
    WriteRequestFile(folder + "/request.json", request);
    ReportProgress(progress, 5, "已准备解算输入");
    JqShared::ThrowIfCanceled(cancel, CanceledText);

    const WorkerAnswer answer = batch ? TakeFromBatch(batch->folder, folder)
                                      : SolveWithWorker(inputs, folder, cancel, progress);
    ReportProgress(progress, 99, "正在读取并校验解算结果");
    Require(answer.hasResult, "解算进程未生成结果；请查看诊断目录");
    KeepBatchDiagnostics(answer.result, folder);
    Require(answer.Succeeded(), answer.MessageOr("解算进程失败"));
    outcome.message = answer.MessageOr({});
    ReadTaskSolution(answer.result, inputs, outcome);
    Require(signature() == outcome.inputSignature, "解算期间输入文件已变化，本次成果未接收");
    ReportProgress(progress, 100, "成果提交完成");
}

BaselineProcessingResult ProcessTask(const Project& project, const std::string& taskId,
                                     const CancelCallback& cancel, const ProgressCallback& progress,
                                     const BatchSource* batch)
{
    BaselineProcessingResult outcome;
    outcome.taskId = taskId;
    GuardInPlace(outcome, [&] { RunTask(project, cancel, progress, batch, outcome); });
    return outcome;
}

} // namespace

std::vector<BaselineProcessingResult> ProcessTaskGroup(const Project& project,
                                                       const std::vector<std::string>& taskIds,
                                                       const CancelCallback& cancel,
                                                       const ProgressCallback& progress,
                                                       const TaskResultCallback& onResult)
{
    std::vector<BaselineProcessingResult> results;
    if (taskIds.empty())
        return results;
    const auto process = [&](const std::string& id, const BatchSource* batch) {
        results.push_back(ProcessTask(project, id, cancel, progress, batch));
        if (onResult)
            onResult(results.back());
    };
    process(taskIds.front(), nullptr);

    const QString run = ToQString(results.front().directoryPath);
    ObservationSignatureCache signatures;
    for (const std::string& id : std::span(taskIds).subspan(1)) {
        if (JqShared::IsCanceled(cancel))
            break;
        if (const BaselineTask* task = JqAlgorithm::Gnss::FindBaselineTask(project, id)) {
            const QString point = "/point-" + QString::number(task->recordIndex);
            const BatchSource batch{run.isEmpty() ? QString() : run + point, signatures};
            process(id, &batch);
        }
    }
    return results;
}

} // namespace Gnss

BaselineProcessingResult GnssProcessingService::Process(const Project& project,
                                                        const std::string& taskId,
                                                        const CancelCallback& cancel,
                                                        const ProgressCallback& progress,
                                                        const std::string& batchSourceFolder)
{
    Gnss::ObservationSignatureCache signatures;
    const Gnss::BatchSource batch{ToQString(batchSourceFolder), signatures};
    return Gnss::ProcessTask(project, taskId, cancel, progress,
                             batchSourceFolder.empty() ? nullptr : &batch);
}

} // namespace JqService
