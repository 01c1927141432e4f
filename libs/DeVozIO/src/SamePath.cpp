#include "SamePath.h"

#include <QDir>
#include <QFileInfo>

namespace DeVozIO {

QString SamePathKey(const QString& path)
{
    const QFileInfo file(path);
    if (file.exists())
        return file.canonicalFilePath().toCaseFolded();
    const QDir folder = file.absoluteDir();
    const QDir known(folder.exists() ? folder.canonicalPath() : folder.path());
    return QDir::cleanPath(known.filePath(file.fileName())).toCaseFolded();
}

bool IsSamePath(const QString& a, const QString& b)
{
    return SamePathKey(a) == SamePathKey(b);
}

} // namespace DeVozIO
