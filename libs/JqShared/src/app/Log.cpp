#include "app/Log.h"

#include <QDateTime>
#include <QDebug>
#include <QDir>
#include <QFileInfo>

#include <mutex>

namespace JqShared {
namespace {

constexpr qint64 MaximumBytes = 1024 * 1024;
constexpr qint64 KeptBytes = 512 * 1024;

std::mutex logMutex;
QString logPath;

void KeepTail(QFile& file)
{
    if (!file.open(QIODevice::ReadOnly))
        return;
    if (file.seek(file.size() - KeptBytes)) {
        file.readLine(); // begins in mid-line
        const QByteArray tail = file.readAll();
        file.close();
        if (file.open(QIODevice::WriteOnly | QIODevice::Truncate))
            file.write(tail);
    }
    file.close();
}

} // namespace

QString FormatLogLine(const QString& message)
{
    return QString("[%1] %2").arg(QDateTime::currentDateTime().toString("yyyy-MM-dd HH:mm:ss"),
                                  message.trimmed());
}

void Log::Initialize(const QString& path)
{
    const std::lock_guard lock(logMutex);
    logPath = path;
    if (!path.isEmpty())
        QDir().mkpath(QFileInfo(path).absolutePath());
    AppendToFile(FormatLogLine("日志系统初始化"));
}

void Log::WriteLog(const QString& message)
{
    const QString line = FormatLogLine(message);
    qDebug().noquote() << line;
    const std::lock_guard lock(logMutex);
    AppendToFile(line);
}

void Log::AppendToFile(const QString& line)
{
    if (logPath.isEmpty())
        return;
    QFile file(logPath);
    if (file.size() > MaximumBytes)
        KeepTail(file);
    if (file.open(QIODevice::Append))
        file.write(line.toUtf8() + '\n');
}

} // namespace JqShared
