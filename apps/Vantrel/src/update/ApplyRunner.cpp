#include "update/ApplyRunner.h"

#include "app/Processes.h"
#include "app/ProgramFolders.h"
#include "files/AtomicFile.h"
#include "text/NewUuid.h"
#include "update/UpdateError.h"
#include "update/UpdateFiles.h"
#include "update/UpdaterSettings.h"

#include <QDirIterator>

namespace Vantrel {

void PrepareRunnerFolder(const QString& sourceFolder, const QString& runnerFolder)
{
    QDir runner(runnerFolder);
    if (!runner.removeRecursively())
        throw UpdateError(QString("无法清理临时升级器目录：%1").arg(runnerFolder));
    if (!QDir().mkpath(runnerFolder))
        throw UpdateError(QString("无法创建临时升级器目录：%1").arg(runnerFolder));
    for (QDirIterator files(sourceFolder, QDir::Files, QDirIterator::Subdirectories);
         files.hasNext();) {
        const QString source = files.next();
        const QString relative = QDir(sourceFolder).relativeFilePath(source);
        const QString target = runner.filePath(relative);
        if (!JqIO::EnsureParentDirectory(target) || !QFile::copy(source, target))
            throw UpdateError(QString("复制临时升级器失败：%1").arg(relative));
    }
}

void StartApplyRunner(const QString& installRoot, const QString& pendingPath,
                      const QUrl& manifestUrl, bool allowUnsigned)
{
    const QString name = JqShared::NewUuid();
    const QString folder = QDir(AppLocalDataFolder()).filePath(QString("runners/%1").arg(name));
    PrepareRunnerFolder(JqShared::ProgramDirectory(), folder);

    QStringList arguments{"--apply",   pendingPath,      "--install-root",
                          installRoot, "--manifest-url", manifestUrl.toString()};
    if (allowUnsigned)
        arguments << "--allow-unsigned";
    const QString program = QDir(folder).filePath("Vantrel.exe");
    if (!JqShared::StartDetached(program, arguments))
        throw UpdateError(QString("无法启动临时升级器：%1").arg(program));
}

} // namespace Vantrel
