#include "shell/RuntimeLog.h"

#include "app/ProgramFolders.h"

#include <QDir>
#include <QFile>
#include <QTime>

#include <mutex>

namespace Terrolan {

QString AppendRuntimeLog(const QString& message)
{
    static std::mutex mutex;
    const std::lock_guard lock(mutex);
    const QString line = QString("[%1] %2").arg(QTime::currentTime().toString("HH:mm:ss"), message);
    const QString folder = JqShared::ProgramDirectory() + "/data";
    QDir().mkpath(folder);
    QFile file(folder + "/runtime.log");
    if (file.open(QIODevice::Append))
        file.write(line.toUtf8() + "\r\n");
    return line;
}

} // namespace Terrolan
