#include "baselines/GnssImportController.h"

#include "app/LastDirectory.h"
#include "baselines/GnssImportOptionsDialog.h"
#include "baselines/GnssImportProgressDialog.h"
#include "baselines/GnssRtcmDateDialog.h"
#include "forms/Choosers.h"
#include "gnss/ImportNotes.h"
#include "gnss/NetworkFileImport.h"
#include "gnss/baselines/BaselineTasks.h"
#include "tables/GnssTexts.h"
#include "text/NameList.h"
#include "window/DialogWidgets.h"

#include <QMessageBox>

namespace DuVazuVa {

using JqDomain::Gnss::ObservationFile;
using JqDomain::Gnss::Project;
using JqShared::JobControl;
using JqWorkflow::GnssProjectController;

namespace {

RoVuzizUi::Chooser ResultChooser(bool controlPoints)
{
    if (controlPoints)
        return {"导入控制点成果", "控制点成果 (*.xlsx *.csv *.txt)", "GnssControls"};
    return {"导入基线成果", "基线成果 (*.csv *.txt *.asc)", "GnssBaselines"};
}

/// Nobody can do anything about the others, which stand in the file's properties.
bool AsksForAction(const std::string& note)
{
    using namespace JqDomain::Gnss;
    return note != ComputedPositionNote && !note.starts_with(UnsupportedSignalsNote) &&
           !note.starts_with(PointDurationNote);
}

/// Such a file can't be solved.
bool LacksAntennaHeight(const ObservationFile& file)
{
    const auto lacksHeight = [](const auto& place) { return !place.hasAntennaDelta; };
    return IsReceiverFile(file) &&
           (file.occupations.empty() ? lacksHeight(file)
                                     : std::ranges::any_of(file.occupations, lacksHeight));
}

/// What the user has to see to in the imported files.
QStringList ListNewNotes(const Project& before, const Project& after)
{
    QStringList notes;
    std::vector<std::string> withoutHeight;
    for (const ObservationFile& file : after.files) {
        const auto* known = JqAlgorithm::Gnss::FindObservationFile(before, file.id);
        if (!known && LacksAntennaHeight(file))
            withoutHeight.push_back(file.name);
        for (const std::string& note : file.importWarnings)
            if (AsksForAction(note) && !(known && std::ranges::count(known->importWarnings, note)))
                notes << ToQString(file.name + "：" + note);
    }
    if (!withoutHeight.empty())
        notes.prepend("量高尚未换算为天线高，解算之前请在属性里选择天线和“量至”：" +
                      ToQString(JqShared::ListNames(withoutHeight, "个文件")));
    return notes;
}

} // namespace

GnssImportController::GnssImportController(GnssContext& context)
    : m_context(context), m_state(context.state)
{
    GnssRibbon& ribbon = context.ribbon;
    ribbon.bind("gnssImportObservations", [this] { importObservations("自动"); });
    ribbon.bind("gnssDroneImportObservations", [this] { importObservations("无人机自动"); });
    ribbon.bind("gnssImportBaselines", [this] { importResultFile(false); });
    ribbon.bind("gnssImportControlPoints", [this] { importResultFile(true); });
}

void GnssImportController::importObservations(const std::string& mode)
{
    GnssImportOptionsDialog dialog(&m_context.window);
    const bool accepted = dialog.exec() == QDialog::Accepted;
    if (!dialog.saveSuffixChoices())
        m_state.appendWindowLog("观测导入后缀选择保存失败，下次打开可能无法恢复。");
    if (accepted && !dialog.paths().isEmpty())
        importObservationPaths(dialog.paths(), mode);
}

void GnssImportController::importObservationPaths(const QStringList& paths, const std::string& mode)
{
    if (m_state.isBusy() || !m_state.hasProject())
        return m_state.appendLog("请先创建或打开工程");

    m_context.statusBar.hide();
    m_dialog = new GnssImportProgressDialog(&m_context.window, int(paths.size()));
    connect(m_dialog, &GnssJobDialog::cancelClicked, this, &GnssImportController::cancel);
    connect(&m_context.jobs, &GnssJobController::cancelRequested, m_dialog,
            &GnssImportProgressDialog::showCanceling);
    m_dialog->show();
    m_state.appendWindowLog("开始转换观测文件并写入项目缓存");

    m_context.jobs.start(
        {.display = GnssJobStart::OwnDialog},
        [this, importer = m_importer, project = m_state.project(), files = ToUtf8List(paths),
         mode](const JobControl& control) mutable {
            return runImport(importer, std::move(project), files, mode, control);
        },
        [this, revision = m_state.controller().Revision()](Outcome outcome) {
            onFinished(std::move(outcome), revision);
        });
}

void GnssImportController::cancel()
{
    if (m_context.jobs.isCancelRequested())
        return;
    m_context.jobs.cancel();
    m_state.appendWindowLog("正在取消观测导入，请等待当前读取任务退出");
}

GnssImportController::Outcome GnssImportController::runImport(const Importer& importer,
                                                              Project project,
                                                              const std::vector<std::string>& paths,
                                                              const std::string& mode,
                                                              const JobControl& control)
{
    const auto report = [&](const JqService::ImportProgress& progress) {
        control.post([=, this] { m_dialog->report(progress); });
    };
    const auto askDate = [&](const std::string& path, const std::string& message) {
        return waitForDate(path, message, control);
    };
    std::vector<std::string> leftOut;
    std::string error =
        importer(project, paths, control.canceled, report, {}, askDate, mode, &leftOut);
    if (!error.empty() || control.canceled())
        return {.message = error, .leftOut = leftOut};

    control.post([this] { m_dialog->showFinalStep("正在保存工程", 99); });
    error = GnssProjectController::SaveImportedProject(
        project, [&](const std::string& name, const std::string& phase, int percent) {
            report({name, phase, percent});
        });
    return {std::move(project), error, leftOut, true, error.empty()};
}

// A cancel frees this thread although the window's thread may never answer: it waits for the job
// when the window closes.
double GnssImportController::waitForDate(const std::string& path, const std::string& message,
                                         const JobControl& control)
{
    const auto answer = std::make_shared<std::promise<double>>();
    auto date = answer->get_future();
    control.post([=, this] { askForDate(ToQString(path), ToQString(message), answer); });
    while (date.wait_for(std::chrono::milliseconds(50)) != std::future_status::ready)
        if (control.canceled())
            return 0;
    return date.get();
}

// The service asks one question at a time.
void GnssImportController::askForDate(const QString& path, const QString& message,
                                      const std::shared_ptr<std::promise<double>>& answer)
{
    if (m_context.jobs.isCancelRequested())
        return answer->set_value(0);
    auto* question = new GnssRtcmDateDialog(&m_context.window, m_state.project(), path, message);
    const auto closeOnCancel =
        connect(&m_context.jobs, &GnssJobController::cancelRequested, question, &QDialog::reject);
    const auto onAnswer = [this, question, answer, closeOnCancel](int result) {
        disconnect(closeOnCancel);
        if (result != QDialog::Accepted)
            cancel();
        answer->set_value(result == QDialog::Accepted ? question->noonGps() : 0);
        question->deleteLater();
    };
    connect(question, &QDialog::finished, this, onAnswer, Qt::SingleShotConnection);
    question->show();
}

void GnssImportController::onFinished(Outcome outcome, std::uint64_t revision)
{
    // Once the file is saved, the window must follow it whatever was pressed meanwhile.
    const bool canceled = m_context.jobs.isCancelRequested() && !outcome.saved;
    const QStringList leftOut = ToQStringList(outcome.leftOut);
    const QStringList notes =
        outcome.imported ? ListNewNotes(m_state.project(), outcome.project) : QStringList();
    const QString error = canceled ? QString() : takeOver(std::move(outcome), revision);
    m_state.refresh();
    m_context.pages.showPage(GnssPageId::Observations);
    if (!canceled && error.isEmpty()) {
        if (const auto& files = m_state.project().files; !files.empty()) {
            const QString last = ToQString(files.back().id);
            m_context.selection.selectObservations({last}, last);
        }
        m_dialog->showFinalStep("导入完成", 100);
    }
    delete m_dialog;
    m_context.statusBar.show();

    if (canceled)
        return m_state.appendLog("观测导入已取消");
    if (!error.isEmpty() && leftOut.isEmpty())
        return m_state.showError(error);
    m_state.appendLog(!error.isEmpty() ? error
                                       : QString("观测数据已导入并完成同步配对，共 %1 条基线任务")
                                             .arg(m_state.project().tasks.size()));
    showRemarks(error, leftOut, notes);
}

void GnssImportController::showRemarks(const QString& error, const QStringList& leftOut,
                                       const QStringList& notes)
{
    QStringList lines;
    if (!leftOut.isEmpty())
        lines << "未导入：" << leftOut;
    if (!notes.isEmpty())
        lines << (lines.isEmpty() ? "已导入，请留意：" : "\n已导入，请留意：") << notes;
    if (lines.isEmpty())
        return;
    m_state.appendWindowLog(leftOut + notes);
    const QString summary =
        QString("导入完成，%1 个文件未导入，%2 条导入提示。").arg(leftOut.size()).arg(notes.size());
    ShowReasons(&m_context.window, "导入观测数据", error.isEmpty() ? summary : error,
                lines.join('\n'), "gnssImport");
}

// Returns the error text.
QString GnssImportController::takeOver(Outcome outcome, std::uint64_t revision)
{
    if (!outcome.imported)
        return outcome.message.empty() ? "观测导入未完成" : ToQString(outcome.message);
    m_dialog->showFinalStep("正在更新表格", 99);
    bool taken = false;
    const QString error = ToQString(m_context.jobs.await([&](GnssProjectController& controller) {
        taken =
            controller.ApplyObservationImport(std::move(outcome.project), revision, outcome.saved);
        return controller.LastError();
    }));
    if (!taken)
        return error.isEmpty() ? "工程版本已变化，未接收导入数据" : error;
    return outcome.saved ? QString()
                         : "观测数据已导入本窗口，但尚未存入工程：" + ToQString(outcome.message);
}

void GnssImportController::importResultFile(bool controlPoints)
{
    if (!m_state.settleEdits()) // else they would replace what the file has
        return;
    const QString path = RoVuzizUi::ChooseOpenFile(&m_context.window, ResultChooser(controlPoints));
    if (!path.isEmpty())
        importResultPath(path, controlPoints);
}

bool GnssImportController::mayCorrect(const QString& path, bool controlPoints)
{
    std::vector<std::string> names;
    (void)m_context.jobs.await([&](GnssProjectController& controller) {
        names = JqWorkflow::RecordsCorrectedBy(ToUtf8StdString(path), controller.Project(),
                                               controlPoints);
        return std::string();
    });
    if (names.empty())
        return true;
    const auto ask = [&](const char* title, const char* question, const char* counted,
                         const char* yes, const char* key) {
        const QString list = ToQString(JqShared::ListNames(names, counted));
        return AskToProceed(&m_context.window, title,
                            QString(question).arg(list) +
                                "\n替换后请重新平差。按“取消”则整个文件都不导入。",
                            yes, key);
    };
    return controlPoints ? ask("导入控制点",
                               "工程中已有控制点 %1，坐标、约束或精度与文件不同。\n"
                               "用文件中的值替换吗？文件中没有的项保持不变。",
                               "点", "用文件中的值替换", "gnssCorrectControls")
                         : ask("导入基线",
                               "基线 %1 已在工程中，但与文件中的向量不同，可能重新解算过。\n"
                               "用文件中的向量替换吗？是否参与平差保持不变。",
                               "条", "替换向量", "gnssCorrectBaselines");
}

bool GnssImportController::importResultPath(const QString& path, bool controlPoints)
{
    if (m_state.isBusy() || !m_state.hasProject() || !mayCorrect(path, controlPoints))
        return false;
    JqDomain::TableNotes notes;
    const std::string error = m_context.jobs.await([&](GnssProjectController& controller) {
        return controller.ImportNetworkFile(ToUtf8StdString(path), controlPoints, &notes);
    });
    if (!error.empty()) {
        m_state.showError(ToQString(error));
        return false;
    }

    JqShared::RememberLastDirectory(path, ResultChooser(controlPoints).key);
    m_state.appendLog((controlPoints ? "控制点导入完成，正在自动计算残差"
                                     : "基线导入完成，当前按 CGCS2000 处理") +
                      ToQString(notes.Lines()));
    if (controlPoints)
        emit m_context.requests.controlPointsImported(notes);
    m_state.refresh();
    m_context.pages.showPage(controlPoints ? GnssPageId::Controls : GnssPageId::Baselines);
    if (const auto& controls = m_state.project().controls; controlPoints && !controls.empty()) {
        m_context.selection.setSourcePage(GnssPageId::Controls);
        m_context.selection.selectItem(ToQString(controls.front().id), false);
    }
    return true;
}

} // namespace DuVazuVa
