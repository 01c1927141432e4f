#include "update/CheckMode.h"

#include "update/ApplyRunner.h"
#include "update/InstallLock.h"
#include "update/ManifestSignature.h"
#include "update/ModeExit.h"
#include "update/PendingUpdate.h"
#include "update/TransactionJournal.h"
#include "update/UpdateDownloader.h"
#include "update/UpdaterSettings.h"

#include <QDir>
#include <QLockFile>

namespace Vantrel {
namespace {

enum CheckExitCode {
    BadRootOrUrl = 2,
    ManifestNotFetched = 3,
    BadSignature = 4,
    BadManifest = 5,
    UnsafeFileUrl = 6,
    BadInstalledManifest = 7,
    PlanFailed = 8,
    DownloadFailed = 9,
    StagingFailed = 10,
    RunnerNotStarted = 11,
    DataFolderNotWritable = 12,
    InstallFolderNotWritable = 13,
    NoUpdateServer = 14,
};

constexpr qint64 ManifestLimitBytes = 4 * 1024 * 1024;
constexpr qint64 SignatureLimitBytes = 1024 * 1024;
constexpr int StaleLockMs = 600'000;

struct Release {
    QByteArray manifestBytes;
    QByteArray signatureBytes;
    UpdateManifest manifest;
};

/// As much of the release notes as leaves the question's buttons on a small screen.
QString OpeningOf(const QString& notes)
{
    constexpr int MostLines = 12, MostCharacters = 600;
    const QString opening = notes.left(MostCharacters).section('\n', 0, MostLines - 1);
    return opening.size() < notes.size() ? opening + "……" : notes;
}

/// Of releases that were never installed. No runner needs them while a check goes on.
void RemoveOtherDownloads(const QString& version)
{
    for (const QFileInfo& folder :
         QDir(UpdatesFolder()).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot))
        if (folder.fileName() != version)
            QDir(folder.filePath()).removeRecursively();
}

class UpdateCheck {
public:
    UpdateCheck(const QStringList& arguments, IUpdaterUi& ui)
        : m_ui(ui), m_installRoot(ResolveInstallRoot(arguments)),
          m_manifestUrl(ResolveManifestUrl(arguments)),
          m_launch(OptionValue(arguments, "--launch")),
          m_allowUnsigned(arguments.contains("--allow-unsigned")),
          m_startupCheck(arguments.contains("--startup-check")),
          m_silent(arguments.contains("--silent")), m_downloader(m_allowUnsigned),
          m_lock(QDir(AppLocalDataFolder()).filePath("update-check.lock"))
    {
        m_lock.setStaleLockTime(StaleLockMs);
    }

    int run()
    {
        try {
            check();
            return 0;
        } catch (const ModeExit& exit) {
            if (!m_silent)
                m_ui.showMessage(exit.kind, exit.message);
            return exit.code;
        }
    }

private:
    void check()
    {
        if (InstallLock::isHeld(m_installRoot))
            throw Busy("升级程序正在安装更新，或在等待相关软件关闭。");
        if (const auto journal = FindUnfinishedJournal(m_installRoot)) {
            m_silent = false; // a half-installed suite is never a matter for silence
            return startRunner(journal->resume.pendingPath);
        }
        lockDataFolder();
        if (m_silent && !m_startupCheck && CheckedRecently())
            return;

        const Release release = fetchRelease();
        RecordCheckTime();
        const UpdatePlan plan = planFor(release.manifest);
        if (!m_ui.askToUpdate(question(release.manifest, plan), release.manifest.releaseNotes))
            return;
        m_silent = false; // the user now waits for an outcome
        const QString pendingPath = stage(release, plan);
        m_ui.showMessage(MessageKind::Information,
                         "变化文件已经下载并校验完成。\n"
                         "请保存当前工作并正常关闭相关软件，升级器会在退出后自动替换文件。");
        startRunner(pendingPath);
    }

    static ModeExit Busy(const QString& who) { return {0, who, MessageKind::Information}; }

    void lockDataFolder()
    {
        if (m_lock.tryLock(0))
            return;
        if (m_lock.error() == QLockFile::LockFailedError)
            throw Busy("另一个更新检查正在进行；它的提示窗口可能被其他窗口挡住。");
        throw ModeExit{
            DataFolderNotWritable,
            QString("磁盘已满或没有写入权限，无法检查更新：%1").arg(AppLocalDataFolder())};
    }

    Release fetchRelease()
    {
        if (m_installRoot.isEmpty() || !IsAllowedUpdateUrl(m_manifestUrl, m_allowUnsigned))
            throw ModeExit{BadRootOrUrl, "安装目录或更新地址无效。"};
        if (m_manifestUrl.host().endsWith(".invalid"))
            throw ModeExit{NoUpdateServer, "此版本没有设置更新服务器，不能联网升级。",
                           MessageKind::Information};
        Release release;
        release.manifestBytes = OrExit(
            ManifestNotFetched,
            [&] { return m_downloader.httpGetLimited(m_manifestUrl, ManifestLimitBytes); },
            MessageKind::Warning);
        if (!m_allowUnsigned)
            OrExit(BadSignature, [&] {
                release.signatureBytes = m_downloader.httpGetLimited(SignatureUrlFor(m_manifestUrl),
                                                                     SignatureLimitBytes);
                VerifyManifestSignature(release.manifestBytes, release.signatureBytes,
                                        ReadTrustedSignerHash(m_installRoot));
            });
        release.manifest =
            OrExit(BadManifest, [&] { return ParseUpdateManifest(release.manifestBytes); });
        if (!IsAllowedUpdateUrl(QUrl(release.manifest.fileBaseUrl), m_allowUnsigned))
            throw ModeExit{UnsafeFileUrl, "更新文件地址不安全。"};
        return release;
    }

    UpdatePlan planFor(const UpdateManifest& manifest)
    {
        const auto installed =
            OrExit(BadInstalledManifest, [&] { return ReadInstalledManifest(m_installRoot); });
        const QString current = CurrentVersion(installed);
        if (CompareUpdateVersions(manifest.version, current) <= 0)
            throw AlreadyCurrent(0, current);
        UpdatePlan plan =
            OrExit(PlanFailed, [&] { return PlanUpdate(m_installRoot, manifest, installed); });
        if (const QString folder = FindReadOnlyFolder(m_installRoot, plan); !folder.isEmpty())
            throw ModeExit{InstallFolderNotWritable,
                           QString("发现新版本 %1，但当前用户不能修改安装目录，请由管理员升级：%2")
                               .arg(VersionLabel(manifest), folder),
                           MessageKind::Information};
        return plan;
    }

    static QString question(const UpdateManifest& manifest, const UpdatePlan& plan)
    {
        return QString("发现新版本 %1。\n\n需要下载 %2 个变化文件，共 %3。\n"
                       "未受发布清单管理的配置和用户文件不会被删除。\n\n%4\n\n现在下载吗？")
            .arg(VersionLabel(manifest), QString::number(plan.changedFiles.size()),
                 FormatByteSize(plan.downloadBytes), OpeningOf(manifest.releaseNotes));
    }

    /// Returns the path of the pending record.
    QString stage(const Release& release, const UpdatePlan& plan)
    {
        const QDir staging(QDir(UpdatesFolder()).filePath(release.manifest.version));
        RemoveOtherDownloads(staging.dirName());
        const PendingUpdate pending{.installRoot = m_installRoot,
                                    .stagingRoot = staging.path(),
                                    .manifestPath = staging.filePath("manifest.json"),
                                    .signaturePath = staging.filePath("manifest.p7s"),
                                    .launch = m_launch,
                                    .allowUnsigned = m_allowUnsigned};
        OrExit(
            DownloadFailed,
            [&] { m_downloader.DownloadPlanFiles(release.manifest, plan, staging.path(), m_ui); },
            MessageKind::Warning);
        OrExit(StagingFailed, [&] {
            SaveFileAtomically(pending.manifestPath, release.manifestBytes);
            if (!m_allowUnsigned)
                SaveFileAtomically(pending.signaturePath, release.signatureBytes);
        });
        const QString pendingPath = staging.filePath("pending.json");
        OrExit(RunnerNotStarted, [&] { WritePendingUpdate(pendingPath, pending); });
        return pendingPath;
    }

    void startRunner(const QString& pendingPath)
    {
        OrExit(RunnerNotStarted, [&] {
            StartApplyRunner(m_installRoot, pendingPath, m_manifestUrl, m_allowUnsigned);
        });
    }

    IUpdaterUi& m_ui;
    const QString m_installRoot;
    const QUrl m_manifestUrl;
    const QString m_launch;
    const bool m_allowUnsigned;
    const bool m_startupCheck;
    bool m_silent;
    UpdateDownloader m_downloader;
    QLockFile m_lock;
};

} // namespace

int RunUpdateCheck(const QStringList& arguments, IUpdaterUi& ui)
{
    return UpdateCheck(arguments, ui).run();
}

} // namespace Vantrel
