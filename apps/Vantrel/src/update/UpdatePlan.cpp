#include "update/UpdatePlan.h"

#include "app/Processes.h"
#include "update/UpdateError.h"

#include <QFileInfo>
#include <QHash>
#include <QSet>

namespace Vantrel {
namespace {

bool IsEditionInstalled(const QString& installRoot, const UpdateFile& file)
{
    return QFileInfo(EditionRoot(installRoot, file.edition)).isDir();
}

// Suite "Jq/x.dll" and Jq "X.dll" can be one file, so entries are told apart by this, not by key.
QString IdentityOf(const UpdateFile& file)
{
    return RelativeDestinationPath(file).toCaseFolded();
}

/// Fills `changedFiles` and `downloadBytes`; returns the identities of all files of the release.
QSet<QString> PlanChanges(const QString& installRoot, const UpdateManifest& release,
                          const KeepAlive& keepAlive, UpdatePlan& plan)
{
    // The install writes the installed manifest itself.
    QSet<QString> listed{InstalledManifestPath.toCaseFolded()};
    QHash<QString, qint64> sizeOfContent;
    for (const UpdateFile& file : release.files) {
        if (!IsEditionInstalled(installRoot, file))
            continue;
        const QString destination = UpdateDestinationPath(installRoot, file);
        if (destination.isEmpty())
            throw UpdateError(QString("更新目标路径不安全：%1").arg(file.key()));
        if (listed.contains(IdentityOf(file)))
            throw UpdateError(QString("更新清单包含重复文件：%1").arg(file.key()));
        listed.insert(IdentityOf(file));

        if (file.isMutable && QFileInfo::exists(destination))
            continue;
        if (FileSha256Hex(destination, keepAlive) == file.sha256)
            continue;
        if (sizeOfContent.value(file.sha256, file.size) != file.size)
            throw UpdateError(QString("相同哈希对应的文件大小不一致：%1").arg(file.sha256));
        if (!sizeOfContent.contains(file.sha256))
            plan.downloadBytes += file.size;
        sizeOfContent.insert(file.sha256, file.size);
        plan.changedFiles.append(file);
    }
    return listed;
}

QList<UpdateFile> FindRetiredFiles(const QString& installRoot, const UpdateManifest& installed,
                                   QSet<QString> settled, const KeepAlive& keepAlive)
{
    // Without its pinned signer an installation would refuse every later release.
    settled.insert(TrustedSignerPath.toCaseFolded());
    QList<UpdateFile> retired;
    for (const UpdateFile& file : installed.files) {
        if (!IsEditionInstalled(installRoot, file) || file.isMutable ||
            settled.contains(IdentityOf(file)))
            continue;
        const QString destination = UpdateDestinationPath(installRoot, file);
        if (destination.isEmpty())
            throw UpdateError(QString("旧版清单路径不安全：%1").arg(file.key()));
        if (FileSha256Hex(destination, keepAlive) == file.sha256) {
            retired.append(file);
            settled.insert(IdentityOf(file));
        }
    }
    return retired;
}

} // namespace

UpdatePlan PlanUpdate(const QString& installRoot, const UpdateManifest& release,
                      const std::optional<UpdateManifest>& installed, const KeepAlive& keepAlive)
{
    UpdatePlan plan;
    const QSet<QString> listed = PlanChanges(installRoot, release, keepAlive, plan);
    if (installed)
        plan.retiredFiles = FindRetiredFiles(installRoot, *installed, listed, keepAlive);
    for (const UpdateFile& file : plan.changedFiles + plan.retiredFiles)
        plan.editions.append(file.edition);
    plan.editions.removeDuplicates();
    plan.editions.sort();
    return plan;
}

QString FindReadOnlyFolder(const QString& installRoot, const UpdatePlan& plan)
{
    QSet<QString> folders{installRoot}; // the backups go there
    for (const UpdateFile& file : plan.changedFiles + plan.retiredFiles)
        folders.insert(QFileInfo(UpdateDestinationPath(installRoot, file)).path());
    for (const QString& folder : folders)
        if (const QFileInfo info(folder); info.exists() && !info.isWritable())
            return folder;
    return {};
}

QStringList ProgramsOfEditions(const UpdateManifest& manifest, const QStringList& editions)
{
    QStringList programs;
    for (const QString& edition : editions)
        programs += manifest.processes.value(edition);
    return programs;
}

QStringList RunningUpdateProcesses(const QStringList& programs, const QString& installRoot)
{
    QStringList running;
    for (const QString& path : JqShared::RunningProgramsBelow(installRoot)) {
        const QString name = QFileInfo(path).fileName();
        if (programs.contains(name, Qt::CaseInsensitive) &&
            !running.contains(name, Qt::CaseInsensitive))
            running << name;
    }
    running.sort();
    return running;
}

} // namespace Vantrel
