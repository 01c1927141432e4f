#include "window/GnssProjectFileController.h"

#include "app/LastDirectory.h"
#include "forms/Choosers.h"
#include "forms/Questions.h"
#include "gnss/import/CacheAssets.h"
#include "gnss/store/MovedProject.h"
#include "gnss/store/PreviousSave.h"
#include "gnss/store/ProjectFolder.h"
#include "gnss/store/TemporaryPaths.h"
#include "window/DialogWidgets.h"
#include "window/GnssSettings.h"

#include <QDir>
#include <QFileInfo>
#include <QMessageBox>
#include <QStandardPaths>
#include <QTimer>

namespace DuVazuVa {

using JqDomain::Gnss::Project;
using JqWorkflow::GnssProjectController;
using JqWorkflow::OpenedProject;

namespace {

constexpr char Suffix[] = ".vezevo";
constexpr char Filter[] = "控制网工程 (*.vezevo)";
constexpr char DirectoryKey[] = "GnssProject";

/// A new folder for a chooser to begin in, beside that of the last project, since each project
/// needs one of its own. It goes again unless something was saved there.
class OwnFolder {
public:
    explicit OwnFolder(const QString& projectName) : m_projectName(projectName)
    {
        QDir parent(JqShared::LastDirectory(DirectoryKey));
        while (!parent.entryList({"*" + QString(Suffix)}, QDir::Files | QDir::Hidden).isEmpty() &&
               parent.cdUp()) {
        }
        if (!QFileInfo(parent.path()).isWritable()) // the project came from an archive
            parent = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
        QString name = projectName;
        for (int number = 2; parent.exists(name); ++number)
            name = projectName + '-' + QString::number(number);
        m_path = parent.filePath(name);
        parent.mkpath(name);
    }
    ~OwnFolder() { QDir().rmdir(m_path); }
    Q_DISABLE_COPY_MOVE(OwnFolder)

    QString file() const { return m_path + '/' + m_projectName + Suffix; }

private:
    QString m_projectName;
    QString m_path;
};

} // namespace

GnssProjectFileController::GnssProjectFileController(GnssContext& context, QWidget& workspace)
    : m_context(context), m_state(context.state), m_workspace(workspace)
{
    context.ribbon.bind("gnssNewProject", [this] { newProject(); });
    context.ribbon.bind("gnssOpenProject", [this] { chooseAndOpen(); });
    context.ribbon.bind("gnssSaveProject", [this] { saveProject(false); });
    context.ribbon.bind("gnssSaveProjectAs", [this] { saveProject(true); });
}

bool GnssProjectFileController::openProject(const QString& path)
{
    return !m_state.isLocked() && confirmSaveChanges() && openAsync(path);
}

bool GnssProjectFileController::prepareToClose()
{
    m_context.jobs.cancelAndWait();
    // Header clicks that still wait for a screening to stop are changes like any other.
    if (m_state.hasPendingConstraints())
        m_state.finishEdit(m_state.controller().SetControlConstraints(
            std::exchange(m_state.pendingConstraints(), {})));
    if (!confirmSaveChanges())
        return false;
    emit m_state.stopBackgroundWork();
    return true;
}

bool GnssProjectFileController::confirmSaveChanges()
{
    if (!m_state.settleEdits())
        return false;
    if (!m_state.isModified())
        return true;
    const auto answer = QMessageBox::question(
        &m_context.window, "保存工程", "当前工程有未保存的修改，是否保存？",
        QMessageBox::Save | QMessageBox::Discard | QMessageBox::Cancel, QMessageBox::Save);
    return answer == QMessageBox::Save ? saveProject(false) : answer == QMessageBox::Discard;
}

QString GnssProjectFileController::chooseProjectPath(const QString& title, const QString& name)
{
    const OwnFolder folder(name);
    for (;;) {
        QString path = RoVuzizUi::ChooseSaveFile(
            &m_context.window, {.title = title, .filter = Filter, .fallback = folder.file()});
        if (path.isEmpty())
            return {};
        if (!path.endsWith(Suffix, Qt::CaseInsensitive)) {
            // The chooser takes the ".2" of "net.2" for a suffix, and so hasn't asked about this
            // name.
            path += Suffix;
            if (QFileInfo::exists(path) &&
                !RoVuzizUi::Confirm(&m_context.window, title,
                                    QFileInfo(path).fileName() + " 已存在，是否替换？"))
                return {};
        }
        if (std::string refusal; JqShared::Attempt(
                &refusal, [&] { JqIO::Gnss::CheckSingleProjectInFolder(ToUtf8StdString(path)); }))
            return path;
        else
            m_state.showError(ToQString(refusal));
    }
}

void GnssProjectFileController::newProject()
{
    if (m_state.isBusy() || !confirmSaveChanges())
        return;
    const QString path = chooseProjectPath("创建控制网工程", "控制网");
    if (path.isEmpty())
        return;
    if (const auto error = m_state.controller().CreateProject(ToUtf8StdString(path));
        !error.empty())
        return m_state.showError(ToQString(error));
    noteProjectFile(path);
    m_state.noteProjectReplaced();
    m_state.appendLog("工程已创建，可导入观测数据");
    m_state.refresh();
}

bool GnssProjectFileController::saveProject(bool underNewName)
{
    if (!m_state.settleEdits())
        return false;
    const QString path =
        underNewName || !m_state.hasProject()
            ? chooseProjectPath("保存控制网工程",
                                QFileInfo(m_state.projectPath()).completeBaseName())
            : m_state.projectPath();
    if (path.isEmpty() || !mayLeaveDataBehind(path))
        return false;
    const std::string error = m_context.jobs.await([&](GnssProjectController& controller) {
        return controller.SaveAs(ToUtf8StdString(path));
    });
    if (!error.empty()) {
        m_state.showError(ToQString(error));
        return false;
    }
    noteProjectFile(path);
    m_state.appendLog("工程已保存");
    m_state.refresh(underNewName ? GnssStateController::RebuildEditors
                                 : GnssStateController::KeepEditors);
    return true;
}

bool GnssProjectFileController::mayLeaveDataBehind(const QString& path)
{
    return QFileInfo::exists(path) || path == m_state.projectPath() ||
           !JqIO::Gnss::HasMovedAway(m_state.project()) ||
           AskToProceed(&m_context.window, "另存工程",
                        "找不到原工程文件夹：" + ProjectFolder(m_state.project()) +
                            "。\n\n它可能已改名、移动，或所在磁盘已断开。现在另存的工程只有基线、"
                            "控制点和设置，没有观测缓存和解算文件。",
                        "仍然另存");
}

void GnssProjectFileController::chooseAndOpen()
{
    if (!confirmSaveChanges())
        return;
    const QString path =
        RoVuzizUi::ChooseOpenFile(&m_context.window, {"打开控制网工程", Filter, DirectoryKey});
    if (!path.isEmpty())
        openAsync(path);
}

void GnssProjectFileController::noteProjectFile(const QString& path)
{
    // In another project's folder, results of the usual names would replace those of its site.
    if (path != m_state.projectPath())
        JqShared::RememberLastDirectory(path, ResultsKey);
    m_state.setProjectPath(path);
    JqShared::RememberLastDirectory(path, DirectoryKey);
    JqShared::SetJobDirectory(QFileInfo(path).path());
}

bool GnssProjectFileController::openAsync(const QString& chosenPath)
{
    if (m_state.isLocked())
        return false;
    const QString path = QFileInfo(chosenPath).absoluteFilePath();
    m_openStopwatch.start();
    m_state.setOpening(true);
    emit m_state.stopBackgroundWork();
    QWidget& window = m_context.window;
    window.setProperty("gnssOpening", true);
    window.setProperty("gnssOpenSucceeded", false);
    window.setProperty("gnssOpenError", QString());
    window.setProperty("gnssOpenPreviewMs", QVariant());
    m_workspace.setEnabled(false);
    m_context.statusBar.setStateText("正在打开工程…");

    // `this` is used only in what is posted back to the window's thread.
    const auto load = [this, file = ToUtf8StdString(path)](const JqShared::JobControl& control) {
        const auto progress = [&](const std::string& step) {
            control.post([this, text = ToQString(step)] {
                if (!m_context.jobs.isCancelRequested())
                    m_context.statusBar.showMessage("正在后台校验，暂不可计算：" + text);
            });
        };
        const auto preview = [&](const Project& project) {
            const auto shown = std::make_shared<GnssProjectController>();
            (void)shown->AcceptOpenedProject({.success = true, .project = project},
                                             shown->Revision());
            (void)shown->StationCoordinateRows(); // the network picture needs them, and they stay
            control.post([this, shown] { showPreview(std::move(*shown)); });
        };
        return GnssProjectController::LoadProjectForOpen(file, control.canceled, progress, preview);
    };
    m_context.jobs.start(
        {"正在读取工程", GnssJobStart::Activity, "取消打开", "正在取消打开工程"}, load,
        [this, path, revision = m_state.controller().Revision()](OpenedProject opened) {
            finishOpen(std::move(opened), path, revision);
        });
    m_context.ribbon.updateEnabled();
    return true;
}

void GnssProjectFileController::showPreview(GnssProjectController preview)
{
    if (m_context.jobs.isCancelRequested() || m_backup)
        return;
    m_backup = std::exchange(m_state.controller(), std::move(preview));
    m_state.noteProjectReplaced();
    m_workspace.setEnabled(true);
    m_state.refreshNow(GnssStateController::RebuildEditors);
    m_context.window.setProperty("gnssOpenPreviewMs", m_openStopwatch.elapsed());
    m_state.appendLog(
        QString("工程视图已显示，用时 %1 秒；正在校验缓存，计算暂锁定").arg(elapsedSeconds()));
}

void GnssProjectFileController::discardPreview()
{
    if (m_backup)
        m_state.controller() = std::move(*m_backup);
    m_backup.reset();
}

void GnssProjectFileController::finishOpen(OpenedProject opened, const QString& path,
                                           std::uint64_t revision)
{
    const bool canceled = m_context.jobs.isCancelRequested() || opened.canceled;
    const QString error =
        opened.message.empty() ? "工程版本已变化，未打开工程" : ToQString(opened.message);
    const auto trajectories = std::move(opened.trajectories);
    discardPreview();
    const bool adopted =
        !canceled && m_state.controller().AcceptOpenedProject(std::move(opened), revision);
    if (adopted)
        noteProjectFile(path);
    m_state.setOpening(false);
    m_state.noteProjectReplaced(); // in any case: the screenings were stopped, and are due again
    if (adopted)
        emit m_context.requests.trajectoriesOpened(trajectories);
    m_workspace.setEnabled(true);
    m_context.statusBar.showMessage("正在更新工程视图");
    m_state.refresh();

    QWidget& window = m_context.window;
    window.setProperty("gnssOpening", false);
    window.setProperty("gnssOpenSucceeded", adopted);
    if (canceled) {
        m_state.appendLog("打开已取消，保留当前工程");
    } else if (adopted) {
        m_state.appendLog(QString("已打开工程，缓存校验完成，用时 %1 秒").arg(elapsedSeconds()));
        emit m_state.statusMessage("工程缓存校验完成，可以计算", 0);
        warnAboutOpenedProject();
        emit m_context.requests.projectOpened();
    } else {
        window.setProperty("gnssOpenError", error);
        if (const auto saved = JqIO::Gnss::FindPreviousSave(ToUtf8StdString(path)))
            offerPreviousSave(path, error, *saved);
        else
            m_state.showError(error);
    }
}

void GnssProjectFileController::offerPreviousSave(const QString& path, const QString& error,
                                                  const QDateTime& saved)
{
    m_state.appendLog(error);
    const QString question =
        QString(
            "工程文件已损坏，无法打开。\n\n它在最后一次保存之前的内容完好（%1 保存），可以恢复："
            "最后一次保存所做的修改和解算需要重做，观测缓存不受影响。"
            "损坏的文件会保留在工程文件夹中。")
            .arg(saved.toString("yyyy-MM-dd HH:mm"));
    if (!AskToProceed(&m_context.window, "打开工程", question, "恢复并打开"))
        return;
    if (const std::string refusal = JqIO::Gnss::RestorePreviousSave(ToUtf8StdString(path));
        !refusal.empty())
        return m_state.showError(ToQString(refusal));
    m_state.appendLog("工程文件已恢复到最后一次保存之前的内容");
    // The open that has failed is still ending.
    QTimer::singleShot(0, this, [this, path] { openAsync(path); });
}

void GnssProjectFileController::warnAboutOpenedProject()
{
    QStringList damaged;
    for (const JqDomain::Gnss::ObservationFile& file : m_state.project().files) {
        if (JqService::Gnss::HasDamagedCache(file))
            damaged << ToQString(file.station + "（" + file.name + "）：" + file.status);
    }
    if (!damaged.isEmpty()) {
        m_state.appendWindowLog(damaged);
        emit m_state.statusMessage(
            QString("%1 个观测文件的缓存损坏，请重新导入").arg(damaged.size()), 0);
    }
    if (JqIO::Gnss::IsOpenElsewhere(ToQString(m_state.project().workingDirectory)))
        m_state.showError(
            "该工程已在另一个窗口中打开。先保存的窗口可以继续保存，另一个窗口的修改将无法存入"
            "本工程，请关闭其中一个。");
}

QString GnssProjectFileController::elapsedSeconds() const
{
    return QString::number(double(m_openStopwatch.elapsed()) / 1000, 'f', 2);
}

} // namespace DuVazuVa
