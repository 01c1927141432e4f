#include "update/ApplyMode.h"

#include "app/Processes.h"
#include "files/FilePaths.h"
#include "files/TextFile.h"
#include "update/InstallLock.h"
#include "update/ManifestSignature.h"
#include "update/ModeExit.h"
#include "update/PendingUpdate.h"
#include "update/UpdateTransaction.h"
#include "update/UpdaterSettings.h"

#include <QDir>
#include <QThread>

namespace Vantrel {
namespace {

enum ApplyExitCode {
    RecordUnreadable = 20,
    RecordDamaged = 21,
    RecordPathsInvalid = 22,
    ManifestUnreadable = 23,
    BadRelease = 24,
    InstalledManifestDamaged = 25,
    NothingToInstall = 26,
    WaitCanceled = 27,
    InstallFailed = 28,
    LaunchFailed = 29,
};

const QString WaitLabel = "请保存工作并关闭需要更新的软件…";
const QString RestoreLabel = "正在恢复升级前的文件，请勿关机…";

/// False when the user has cancelled. `reason` stands above the programs' names.
bool WaitForProcessesToExit(const QStringList& programs, const QString& installRoot,
                            IUpdateProgress& progress, const QString& reason = {})
{
    for (;;) {
        if (progress.wasCanceled())
            return false;
        const QStringList running = RunningUpdateProcesses(programs, installRoot);
        if (running.isEmpty())
            return true;
        progress.setLabel(reason + QString("等待以下程序正常退出：\n%1").arg(running.join("、")));
        for (int tick = 0; tick < 20; ++tick) { // half a second between two looks
            progress.processEvents();
            QThread::msleep(25);
        }
    }
}

class UpdateApplier {
public:
    UpdateApplier(const ApplyOptions& options, IUpdaterUi& ui) : m_options(options), m_ui(ui) {}

    ModeExit run()
    {
        try {
            if (FindUnfinishedJournal(m_options.installRoot))
                claim(m_options.installRoot);
            readRecord();
            claim(m_pending.installRoot);
            readRelease();
            return tryOut(install(planAndWait()));
        } catch (ModeExit& exit) {
            if (m_undone && !exit.message.isEmpty())
                exit.message += "\n上次中断的升级已经撤销，软件已恢复到升级前版本。";
            return exit;
        }
    }

private:
    /// Locks the root and leaves it wholly old if an install was cut off there.
    void claim(const QString& installRoot)
    {
        if (!JqIO::IsSameFile(installRoot, m_lockedRoot)) {
            if (m_lock.emplace(installRoot).isRefused())
                throw ModeExit{};
            m_lockedRoot = installRoot;
            m_builtInVersion = UpdaterVersion();
        }
        const auto journal = FindUnfinishedJournal(installRoot);
        if (!journal)
            return;
        if (!WaitForProcessesToExit(journal->resume.processes, installRoot,
                                    *m_ui.showProgress(WaitLabel, "取消安装"),
                                    "上次升级被中断，软件只更新了一部分，需要先修复。\n"))
            throw ModeExit{WaitCanceled,
                           "软件仍只更新了一部分，新旧文件混在一起，请不要用它工作。\n"
                           "关闭所有相关软件后再检查更新，即可修复。",
                           MessageKind::Warning};
        const auto progress = m_ui.showProgress(RestoreLabel, {});
        OrExit(InstallFailed,
               [&] { RollbackUpdateTransaction(journal->backupFolder, progress->keepAlive()); });
        m_undone = true;
        // This runner may be a copy of the new updater, whose version the tree no longer has.
        if (!journal->resume.previousVersion.isEmpty())
            m_builtInVersion = journal->resume.previousVersion;
    }

    void readRecord()
    {
        const auto bytes = JqIO::ReadFileBytes(m_options.pendingPath);
        if (!bytes)
            throw ModeExit{RecordUnreadable, "无法读取待安装更新。"};
        const auto pending = ParsePendingUpdate(*bytes);
        if (!pending)
            throw ModeExit{RecordDamaged, "待安装更新记录已损坏。"};
        m_pending = *pending;
        if (m_pending.installRoot.isEmpty() || m_pending.stagingRoot.isEmpty() ||
            m_pending.manifestPath.isEmpty())
            throw ModeExit{RecordPathsInvalid, "待安装更新记录缺少必要路径。"};
        if (!StaysInStagingFolder(m_pending, m_options.pendingPath))
            throw ModeExit{RecordPathsInvalid, "待安装更新记录中的路径不在更新下载目录内。"};
    }

    void readRelease()
    {
        const auto bytes = JqIO::ReadFileBytes(m_pending.manifestPath);
        if (!bytes)
            throw ModeExit{ManifestUnreadable, "无法读取已下载的更新清单。"};
        m_manifestBytes = *bytes;
        if (!(m_pending.allowUnsigned && m_options.allowUnsigned))
            verifySignature();
        m_manifest = OrExit(BadRelease, [&] { return ParseUpdateManifest(m_manifestBytes); });
        m_installed = OrExit(InstalledManifestDamaged,
                             [&] { return ReadInstalledManifest(m_pending.installRoot); });
        m_previousVersion = CurrentVersion(m_installed, m_builtInVersion);
        if (CompareUpdateVersions(m_manifest.version, m_previousVersion) <= 0)
            throw AlreadyCurrent(NothingToInstall, m_previousVersion);
    }

    void verifySignature() const
    {
        const auto signature = JqIO::ReadFileBytes(m_pending.signaturePath);
        if (!signature)
            throw ModeExit{BadRelease, "无法读取已下载的更新签名。"};
        OrExit(BadRelease, [&] {
            VerifyManifestSignature(m_manifestBytes, *signature,
                                    ReadTrustedSignerHash(m_pending.installRoot));
        });
    }

    /// Programs write their settings as they close, so the plan that counts is made after the wait.
    UpdatePlan planAndWait()
    {
        const auto progress = m_ui.showProgress(WaitLabel, "取消安装");
        const auto makePlan = [&] {
            // In a new folder of the old name no edition would be missed, and nothing installed.
            if (!QFileInfo(m_pending.installRoot).isDir())
                throw UpdateError(
                    "软件所在文件夹已改名或移走，没有升级。请在新位置启动软件，再检查更新。\n" +
                    m_pending.installRoot);
            return PlanUpdate(m_pending.installRoot, m_manifest, m_installed,
                              progress->keepAlive());
        };
        UpdatePlan plan = OrExit(NothingToInstall, makePlan);
        do {
            if (!WaitForProcessesToExit(programsOf(plan), m_pending.installRoot, *progress))
                throw ModeExit{WaitCanceled};
            progress->setLabel("正在核对需要更新的文件…");
            plan = OrExit(NothingToInstall, makePlan);
        } while (progress->wasCanceled() ||
                 !RunningUpdateProcesses(programsOf(plan), m_pending.installRoot).isEmpty());
        return plan;
    }

    QStringList programsOf(const UpdatePlan& plan) const
    {
        return ProgramsOfEditions(m_manifest, plan.editions);
    }

    /// Returns the backup folder.
    QString install(const UpdatePlan& plan)
    {
        const ResumeInfo resume{.pendingPath = QFileInfo(m_options.pendingPath).absoluteFilePath(),
                                .previousVersion = m_previousVersion,
                                .processes = programsOf(plan)};
        const auto progress = m_ui.showProgress("正在安装更新，请勿关机…", {});
        return OrExit(InstallFailed, [&] {
            return InstallUpdateTransaction(m_pending.installRoot, m_pending.stagingRoot, plan,
                                            m_manifestBytes, resume, progress->keepAlive());
        });
    }

    ModeExit tryOut(const QString& backupFolder)
    {
        if (IsSafeRelativePath(m_pending.launch) &&
            JqShared::TryProgram(launchedProgram(), m_options.trialMs) ==
                JqShared::ProgramTrial::Failed)
            return rollBack(backupFolder);
        QDir(m_pending.stagingRoot).removeRecursively();
        return {0, "升级已完成。", MessageKind::Information};
    }

    ModeExit rollBack(const QString& backupFolder)
    {
        QString message = "新版程序启动失败，已自动恢复到升级前版本。";
        try {
            const auto progress = m_ui.showProgress(RestoreLabel, {});
            RollbackUpdateTransaction(backupFolder, progress->keepAlive());
        } catch (const UpdateError& error) {
            message = QString("新版程序启动失败，自动回滚也失败：\n%1").arg(error.message());
        }
        JqShared::StartDetached(launchedProgram());
        return {LaunchFailed, message};
    }

    QString launchedProgram() const
    {
        return QDir(m_pending.installRoot).filePath(m_pending.launch);
    }

    const ApplyOptions& m_options;
    IUpdaterUi& m_ui;
    std::optional<InstallLock> m_lock;
    QString m_lockedRoot;
    bool m_undone = false;
    QString m_builtInVersion;
    QString m_previousVersion;
    PendingUpdate m_pending;
    QByteArray m_manifestBytes;
    UpdateManifest m_manifest;
    std::optional<UpdateManifest> m_installed;
};

} // namespace

int ApplyPendingUpdate(const ApplyOptions& options, IUpdaterUi& ui)
{
    // The lock is free again before the last box, which may stand open for hours.
    const ModeExit exit = UpdateApplier(options, ui).run();
    if (!exit.message.isEmpty())
        ui.showMessage(exit.kind, exit.message);
    return exit.code;
}

} // namespace Vantrel
