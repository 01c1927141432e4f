#include "update/UpdatePlan.h"

#include "app/Processes.h"
#include "update/UpdateError.h"

#include <QFileInfo>
#include <QHash>
#include <QSet>

namespace Vantrel {
namespace {

bool isEditionInstalled(const QString& installRoot, const UpdateFile& file)
{
    return QFileInfo(editionRoot(installRoot, file.edition)).isDir();
}

// Suite "Jq/x.dll" and Jq "X.dll" can be one file, so entries are told apart by this, not by key.
QString identityOf(const UpdateFile& file)
{
    return relativeDestinationPath(file).toCaseFolded();
}

/// Fills `changedFiles` and `downloadBytes`; returns the identities of all files of the release.
QSet<QString> planChanges(const QString& installRoot, const UpdateManifest& release,
                          const KeepAlive& keepAlive, UpdatePlan& plan)
{
    // The install writes the installed manifest itself.
    QSet<QString> listed{InstalledManifestPath.toCaseFolded()};
    QHash<QString, qint64> sizeOfContent;
    for (const UpdateFile& file : release.files) {
        if (!isEditionInstalled(installRoot, file))
            continue;
        const QString destination = updateDestinationPath(installRoot, file);
        if (destination.isEmpty())
            throw UpdateError(QString("更新目标路径不安全：%1").arg(file.key()));
        if (listed.contains(identityOf(file)))
            throw UpdateError(QString("更新清单包含重复文件：%1").arg(file.key()));
        listed.insert(identityOf(file));

        if (file.isMutable && QFileInfo::exists(destination))
            continue;
        if (fileSha256Hex(destination, keepAlive) == file.sha256)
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

QList<UpdateFile> findRetiredFiles(const QString& installRoot, const UpdateManifest& installed,
                                   QSet<QString> settled, const KeepAlive& keepAlive)
{
    QList<UpdateFile> retired;
    for (const UpdateFile& file : installed.files) {
        if (!isEditionInstalled(installRoot, file) || file.isMutable ||
            settled.contains(identityOf(file)))
            continue;
        const QString destination = updateDestinationPath(installRoot, file);
        if (destination.isEmpty())
            throw UpdateError(QString("旧版清单路径不安全：%1").arg(file.key()));
        if (fileSha256Hex(destination, keepAlive) == file.sha256) {
            retired.append(file);
            settled.insert(identityOf(file));
        }
    }
    return retired;
}

} // namespace

UpdatePlan planUpdate(const QString& installRoot, const UpdateManifest& release,
                      const std::optional<UpdateManifest>& installed, const KeepAlive& keepAlive)
{
    UpdatePlan plan;
    const QSet<QString> listed = planChanges(installRoot, release, keepAlive, plan);
    if (installed)
        plan.retiredFiles = findRetiredFiles(installRoot, *installed, listed, keepAlive);
    for (const UpdateFile& file : plan.changedFiles + plan.retiredFiles)
        plan.editions.append(file.edition);
    plan.editions.removeDuplicates();
    plan.editions.sort();
    return plan;
}

QStringList programsOfEditions(const UpdateManifest& manifest, const QStringList& editions)
{
    QStringList programs;
    for (const QString& edition : editions)
        programs += manifest.processes.value(edition);
    return programs;
}

QStringList runningUpdateProcesses(const QStringList& programs)
{
    QStringList names = JqShared::RunningProgramNames();
    names.removeOne(QFileInfo(QFile::symLinkTarget("/proc/self/exe")).fileName()); // this process
    QStringList running;
    for (const QString& name : names)
        if (programs.contains(name, Qt::CaseInsensitive) &&
            !running.contains(name, Qt::CaseInsensitive))
            running << name;
    running.sort();
    return running;
}

} // namespace Vantrel
