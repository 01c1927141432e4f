#include "gnss/store/TemporaryPaths.h"

#include "Errors.h"
#include "gnss/store/GnssCacheIO.h"
#include "text/NewUuid.h"
#include "text/Utf8.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

namespace JqIO::Gnss {

using JqDomain::Gnss::TemporaryPathHandle;

TemporaryPathHandle MakePathHandle(const QString& path, std::function<void(const QString&)> release)
{
    return {new std::string(path.toStdString()), [path, release](const std::string* text) {
                release(path);
                delete text;
            }};
}

TemporaryPathHandle CreateCacheWorkspace(const std::string& projectFilePath,
                                         std::string& workingCachePath)
{
    const QDir temp(QFileInfo(ToQString(projectFilePath)).absoluteDir().filePath("temp"));
    Require(temp.mkpath("."), "无法创建临时目录");
    auto handle = MakePathHandle(temp.filePath("working-" + JqShared::NewUuid() + ".jqcache"),
                                 [](const QString& path) { QFile::remove(path); });
    const CacheDatabase created(*handle, CacheDatabase::Scratch());
    workingCachePath = *handle;
    return handle;
}

TemporaryPathHandle CreateProjectWorkDirectory(const std::string& parent, const std::string& prefix,
                                               bool removeOnRelease)
{
    const QString path =
        QDir(ToQString(parent)).absoluteFilePath(ToQString(prefix) + JqShared::NewUuid());
    if (!QDir().mkdir(path))
        ThrowRuntimeError("无法创建工程工作目录：" + QDir::toNativeSeparators(path));
    return MakePathHandle(path, [removeOnRelease](const QString& folder) {
        if (removeOnRelease)
            QDir(folder).removeRecursively();
    });
}

} // namespace JqIO::Gnss
