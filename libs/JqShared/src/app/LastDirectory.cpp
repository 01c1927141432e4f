#include "app/LastDirectory.h"

#include "app/ProgramFolders.h"

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>

namespace JqShared {
namespace {

constexpr char UsedLastKey[] = "choosers/usedLast";

QString& JobDirectory()
{
    static QString folder;
    return folder;
}

QSettings UserSettings()
{
    return QSettings("RoVuziz", "Suite");
}

bool IsBlank(const QString& text)
{
    return text.trimmed().isEmpty();
}

QString AbsolutePath(const QString& path)
{
    return IsBlank(path) ? QString() : QDir::cleanPath(QFileInfo(path).absoluteFilePath());
}

/// A path that does not exist yet counts as a folder when it has no suffix.
QString FolderOf(const QString& path)
{
    if (IsBlank(path))
        return {};
    const QFileInfo info(AbsolutePath(path));
    const bool isFolder = info.exists() ? info.isDir() : info.suffix().isEmpty();
    return isFolder ? info.filePath() : info.path();
}

/// The program's own files, such as the default T47 set, lie where no user keeps a job.
bool ProposesFolder(const QString& path)
{
    return QDir::isAbsolutePath(path) &&
           !QDir::cleanPath(path).startsWith(QDir::cleanPath(SystemDirectoryPath()) + '/');
}

QString Stored(const QString& key)
{
    return IsBlank(key) ? QString() : OpenLastDirectorySettings().value(key).toString().trimmed();
}

void Store(const QString& key, const QString& value)
{
    if (IsBlank(key) || value.isEmpty())
        return;
    QDir().mkpath(SystemDirectoryPath());
    OpenLastDirectorySettings().setValue(key, value);
}

void RememberAsUsedLast(const QString& folder)
{
    if (QFileInfo(folder).isDir())
        UserSettings().setValue(UsedLastKey, folder);
}

QString CommonStartDirectory()
{
    return FindFirstExistingDirectory(
        {JobDirectory(), UserSettings().value(UsedLastKey).toString(),
         QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation), QDir::homePath()});
}

} // namespace

QSettings OpenLastDirectorySettings()
{
    return QSettings(SystemDirectoryPath() + "/LastDirectory.ini", QSettings::IniFormat);
}

void SetJobDirectory(const QString& folder)
{
    JobDirectory() = folder;
}

QString LastDirectory(const QString& key, const QString& fallback)
{
    if (QString stored = Stored(key); !stored.isEmpty() && QFileInfo(stored).isDir())
        return stored;
    return ProposesFolder(fallback) ? FolderOf(fallback) : CommonStartDirectory();
}

QString LastDirectoryFilePath(const QString& key, const QString& suggested)
{
    const QString folder = LastDirectory(key, suggested);
    const QFileInfo suggestion(suggested);
    if (suggestion.isDir() || IsBlank(suggestion.fileName()))
        return folder;
    return QDir(folder).filePath(suggestion.fileName());
}

QString LastFilePath(const QString& key, const QString& fallback)
{
    const QString stored = Stored(key);
    return AbsolutePath(stored.isEmpty() ? fallback : stored);
}

void RememberLastDirectory(const QString& path, const QString& key)
{
    Store(key, FolderOf(path));
    RememberAsUsedLast(FolderOf(path));
}

void RememberLastFilePath(const QString& path, const QString& key)
{
    Store(key, AbsolutePath(path));
}

void ForgetLastFilePath(const QString& key)
{
    OpenLastDirectorySettings().remove(key);
}

void FollowInput(const QString& inputPath, const QString& resultKey)
{
    const QString folder = FolderOf(inputPath);
    const QString inputKey = resultKey + ".Input";
    if (IsBlank(resultKey) || folder == Stored(inputKey))
        return;
    Store(inputKey, folder);
    Store(resultKey, folder);
}

QStringList LastFilePaths(const QString& key)
{
    QStringList paths;
    for (const QString& part : Stored(key).split(';'))
        if (!IsBlank(part))
            paths << part.trimmed();
    return paths;
}

void RememberLastFilePaths(const QStringList& paths, const QString& key)
{
    QStringList cleaned;
    for (const QString& path : paths) {
        // Cleaning takes one slash from a network path.
        const QString absolute = AbsolutePath(path);
        cleaned << (path.startsWith("//") && !absolute.startsWith("//") ? '/' + absolute
                                                                        : absolute);
    }
    Store(key, cleaned.join(';'));
}

} // namespace JqShared
