#include "baselines/GnssBaselineRunController.h"

#include "baselines/GnssBaselineProgressDialog.h"
#include "baselines/GnssProcessingSettingsDialog.h"
#include "gnss/baselines/BaselineTasks.h"
#include "tables/GnssTexts.h"
#include "window/DialogWidgets.h"

#include <set>

namespace DuVazuVa {

using namespace JqDomain::Gnss;

namespace {

bool IsKinematic(const BaselineTask& task, const Project& project)
{
    const ObservationFile* rover = JqAlgorithm::Gnss::FindObservationFile(project, task.toFile);
    return rover && JqAlgorithm::Gnss::IsKinematicTask(task, rover);
}

QString PpkBaseText(const JqWorkflow::GnssProjectController& controller, const std::string& fileId)
{
    std::string source;
    if (!controller.PpkBaseObservation(fileId, &source).hasPosition)
        return "坐标不可用：" + ToQString(source);
    return ToQString(source) +
           (source.starts_with("控制点：") ? "（经纬度＋大地高）" : "（未使用控制点）");
}

/// One line for each base whose coordinates aren't those of where it stood. All that was solved
/// from it is as far off, and yet fixed.
QStringList MisplacedBases(const std::vector<BaselineProcessingResult>& results)
{
    QStringList notes;
    for (const BaselineProcessingResult& result : results)
        if (result.success && !result.solution.ppkBaseWarning.empty())
            notes << ToQString(result.solution.ppkBaseWarning);
    notes.removeDuplicates();
    return notes;
}

void Configure(GnssContext& context, const QString& currentTaskId, const QStringList& taskIds,
               SettingsScope scope)
{
    if (!context.state.isLocked() &&
        ShowProcessingSettingsDialog(&context.window, context.state, currentTaskId, taskIds, scope))
        context.state.refresh();
}

} // namespace

GnssBaselineRunController::GnssBaselineRunController(GnssContext& context)
    : m_context(context), m_state(context.state)
{
    context.ribbon.bind("gnssProcessAllBaselines", [this] { process({}); });
    context.ribbon.bind("gnssProcessSelectedBaselines",
                        [this] { process({.selectedOnly = true}); });
    context.ribbon.bind("gnssBaselineProcessingSettings", [&context] {
        Configure(context, context.selection.currentTaskId(), context.selection.selectedTaskIds(),
                  SettingsScope::All);
    });

    GnssRequests* requests = &context.requests;
    connect(requests, &GnssRequests::processBaselines, this, &GnssBaselineRunController::process);
    connect(requests, &GnssRequests::configureTasks, this,
            [&context](const QString& currentId, const QStringList& ids, bool forSelection) {
                Configure(context, currentId, ids,
                          forSelection ? SettingsScope::Selected : SettingsScope::All);
            });
    connect(requests, &GnssRequests::configureTask, this, [&context](const QString& id) {
        Configure(context, id, context.selection.selectedTaskIds(), SettingsScope::Current);
    });
}

void GnssBaselineRunController::setTaskProcessor(JqWorkflow::TaskGroupProcessor processor)
{
    m_processor = std::move(processor);
}

void GnssBaselineRunController::process(const BaselineRunRequest& request)
{
    if (m_state.isBusy() || !m_state.settleEdits())
        return;
    const Run run{request, requestedTaskIds(request), m_state.controller().Revision()};
    if (run.taskIds.isEmpty() || !saveWaitingSolutions(run.taskIds))
        return;

    for (const QString& id : run.taskIds)
        m_state.liveTasks().insert(id, {});
    m_context.statusBar.hide();
    showProgressDialog(run.taskIds);
    m_state.appendWindowLog(QString("开始处理 %1 条基线").arg(run.taskIds.size()));
    logPpkBases(run.taskIds);
    startJob(run);
    if (!request.fromResidualPage)
        m_context.pages.showPage(GnssPageId::Baselines);
}

bool GnssBaselineRunController::saveWaitingSolutions(const QStringList& taskIds)
{
    const bool anyWaits = std::ranges::any_of(taskIds, [this](const QString& id) {
        return m_state.findTask(id)->lastAttemptDirectoryHandle != nullptr;
    });
    const std::string error = !anyWaits ? "" : m_context.jobs.await([](auto& controller) {
        return controller.SaveAs(controller.Project().projectFilePath);
    });
    if (!error.empty())
        m_state.showError("上次的解算结果尚未存入工程，存入后才能重新处理：" + ToQString(error));
    return error.empty();
}

QStringList GnssBaselineRunController::requestedTaskIds(const BaselineRunRequest& request) const
{
    const QStringList& selectedIds = m_context.selection.baselineIds();
    const QSet<QString> selected(selectedIds.begin(), selectedIds.end());
    const QSet<QString> only(request.onlyTaskIds.begin(), request.onlyTaskIds.end());
    QStringList ids;
    for (const BaselineTask& task : m_state.project().tasks) {
        const QString id = ToQString(task.id);
        if (task.processingEnabled && (!request.selectedOnly || selected.contains(id)) &&
            (only.isEmpty() || only.contains(id)))
            ids << id;
    }
    return ids;
}

void GnssBaselineRunController::startJob(const Run& run)
{
    auto work = [this, project = m_state.project(), ids = ToUtf8List(run.taskIds),
                 processor = m_processor,
                 cleaning = m_cleaning](const JqShared::JobControl& control) {
        if (cleaning.valid())
            cleaning.wait();
        const auto progress = [&](const std::vector<std::string>& taskIds, const std::string& state,
                                  int percent, const std::string& phase) {
            control.post(std::bind_front(&GnssBaselineRunController::onProgress, this,
                                         ToQStringList(taskIds), ToQString(state), percent,
                                         ToQString(phase)));
        };
        const auto finished = [&](Result result, const BaselineQualityAssessment& quality) {
            result.directory = {}; // what is only shown mustn't keep the task locked
            control.post(std::bind_front(&GnssBaselineRunController::onTaskFinished, this,
                                         std::move(result), quality));
        };
        return Outcome{JqWorkflow::RunBaselineBatch(project, ids, control.canceled, progress,
                                                    finished, processor)};
    };
    m_context.jobs.start({.display = GnssJobStart::OwnDialog}, std::move(work),
                         [this, run](Outcome outcome) { onFinished(run, std::move(outcome)); });
}

void GnssBaselineRunController::showProgressDialog(const QStringList& taskIds)
{
    QHash<QString, QString> titles;
    for (const QString& id : taskIds)
        titles.insert(id, taskTitle(id));
    m_dialog = new GnssBaselineProgressDialog(&m_context.window, titles);
    connect(m_dialog, &GnssJobDialog::cancelClicked, this, [this] {
        m_context.jobs.cancel();
        m_state.appendWindowLog("正在取消基线处理，请等待当前任务退出");
    });
    m_dialog->show();
}

void GnssBaselineRunController::logPpkBases(const QStringList& taskIds)
{
    std::set<std::string> reported;
    for (const QString& id : taskIds) {
        const BaselineTask& task = *m_state.findTask(id);
        if (IsKinematic(task, m_state.project()) && reported.insert(task.fromFile).second)
            m_state.appendWindowLog("PPK 基站 " + ToQString(task.from) + " 将采用：" +
                                    PpkBaseText(m_state.controller(), task.fromFile));
    }
}

void GnssBaselineRunController::onProgress(const QStringList& taskIds, const QString& state,
                                           int percent, const QString& phase)
{
    m_dialog->report(taskIds, state, percent, phase);
    QStringList changed;
    for (const QString& id : taskIds) {
        GnssLiveTask& live = m_state.liveTasks()[id];
        const auto shown = percent < 0 ? live.percent : std::min(percent, 99);
        if (live.state != state || live.percent != shown)
            changed << id;
        live.state = state;
        live.percent = shown;
    }
    if (!changed.isEmpty())
        emit m_state.liveTasksChanged(changed, false);
}

void GnssBaselineRunController::onTaskFinished(const Result& result,
                                               const BaselineQualityAssessment& quality)
{
    const QString id = ToQString(result.taskId);
    m_state.liveTasks().insert(id, {JqWorkflow::TaskStateText(result), result, quality});
    emit m_state.liveTasksChanged({id}, true);
}

void GnssBaselineRunController::onFinished(const Run& run, Outcome outcome)
{
    m_dialog->showSaving();
    qsizetype succeeded = 0;
    QStringList lines;
    QStringList failures;
    for (const Result& result : outcome.results) {
        const QString id = ToQString(result.taskId);
        const QString message = ToQString(result.message);
        lines << id + "：" + message;
        succeeded += result.success;
        if (!result.success && !result.canceled)
            failures << taskTitle(id) + '\n' +
                            (message.isEmpty()
                                 ? "计算未成功，未返回具体原因。请检查最近一次处理日志。"
                                 : message);
    }
    if (!lines.isEmpty())
        m_state.appendWindowLog(lines);

    const QStringList misplacedBases = MisplacedBases(outcome.results);
    const QString error = acceptResults(run, std::move(outcome));
    const bool complete =
        error.isEmpty() && !m_context.jobs.isCancelRequested() && succeeded == run.taskIds.size();
    m_state.liveTasks().clear();
    if (error.isEmpty())
        m_state.appendLog(QString("基线处理结束：成功 %1，失败 %2，取消 %3")
                              .arg(succeeded)
                              .arg(failures.size())
                              .arg(run.taskIds.size() - succeeded - failures.size()));
    m_state.refresh();
    if (run.request.fromResidualPage)
        m_context.pages.showPage(GnssPageId::Residuals);
    delete m_dialog;
    m_context.statusBar.show();

    if (!error.isEmpty())
        m_state.showError(error);
    if (!failures.isEmpty())
        ShowReasons(
            &m_context.window, "基线计算失败",
            QString("%1 条基线计算失败，请根据以下原因检查后重新计算。").arg(failures.size()),
            failures.join("\n\n"), "gnssBaselineFailure");
    if (!misplacedBases.isEmpty())
        ShowReasons(&m_context.window, "请核对基站坐标",
                    "基站坐标与观测位置不符，由它解算的轨迹和照片位置会整体偏移同样的距离。"
                    "常见原因是同名控制点不是架设基站的点，或者坐标输错。请更正后重新解算。",
                    misplacedBases.join('\n'), "gnssMisplacedBase");
    if (run.request.finished)
        run.request.finished(complete);
}

// Returns the error text.
QString GnssBaselineRunController::acceptResults(const Run& run, Outcome outcome)
{
    if (!outcome.message.empty())
        return ToQString(outcome.message);

    std::set<std::string> answered;
    for (const Result& result : outcome.results)
        answered.insert(result.taskId);
    for (const std::string& id : ToUtf8List(run.taskIds)) {
        if (answered.contains(id))
            continue;
        Result& skipped = outcome.results.emplace_back();
        skipped.canceled = true;
        skipped.taskId = id;
        skipped.message = "队列已取消，未开始处理";
    }

    bool taken = false;
    const QString error = ToQString(m_context.jobs.await([&](auto& controller) {
        taken = controller.AcceptBatchResults(outcome.results, run.revision);
        return controller.LastError();
    }));
    // The folders of thousands of runs go with them. Nobody has to wait for that.
    m_cleaning = std::async([results = std::move(outcome.results)]() mutable { results.clear(); });
    if (error.isEmpty())
        return taken ? QString() : "工程已变化，本次处理结果未能保存，请重新处理。";
    return taken ? "解算结果已保留在本窗口，但尚未存入工程：" + error : error;
}

QString GnssBaselineRunController::taskTitle(const QString& taskId) const
{
    const BaselineTask* task = m_state.findTask(taskId);
    return task ? ToQString(task->from + " → " + task->to) : taskId;
}

} // namespace DuVazuVa
