#include "app/ProgramFolders.h"

#include <QDir>
#include <QFileInfo>

#include <mutex>

namespace JqShared {
namespace {

std::mutex standInMutex;
QString standInDirectory;

QString FindSourceTreeAbove(const QString& start)
{
    QDir folder(start);
    if (start.isEmpty() || !folder.exists())
        return {};
    do {
        if (folder.exists("samples") && folder.exists("apps") && folder.exists("libs"))
            return folder.absolutePath();
    } while (!folder.isRoot() && folder.cdUp());
    return {};
}

} // namespace

QString ProgramDirectory()
{
    static const QString real = QFileInfo(QFile::symLinkTarget("/proc/self/exe")).absolutePath();
    const std::lock_guard lock(standInMutex);
    return standInDirectory.isEmpty() ? real : standInDirectory;
}

void SetProgramDirectory(const QString& path)
{
    const std::lock_guard lock(standInMutex);
    standInDirectory = path;
}

QString SystemDirectoryPath()
{
    return ProgramDirectory() + "/system";
}

QString FindInstalledTreeWith(const QString& entry)
{
    QDir folder(ProgramDirectory());
    if (folder.exists(entry) || (folder.cdUp() && folder.exists(entry)))
        return folder.absolutePath();
    return {};
}

QString FindSuiteRootDirectory()
{
    const QString working = QDir::currentPath();
    for (const QString& start : {ProgramDirectory(), working}) {
        if (QString root = FindSourceTreeAbove(start); !root.isEmpty())
            return root;
    }
    const QString installed = FindInstalledTreeWith("samples");
    return installed.isEmpty() ? working : installed;
}

QString SuiteRootFilePath(const QString& relativePath)
{
    return QDir(FindSuiteRootDirectory()).filePath(relativePath);
}

QString FindFirstExistingDirectory(const QStringList& candidates)
{
    for (const QString& candidate : candidates) {
        if (!candidate.trimmed().isEmpty() && QFileInfo(candidate).isDir())
            return QDir(candidate).absolutePath();
    }
    return {};
}

} // namespace JqShared
