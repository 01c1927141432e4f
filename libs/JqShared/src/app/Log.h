#pragma once

#include <QString>

namespace JqShared {

/// "[yyyy-MM-dd HH:mm:ss] message" in local time, the message trimmed.
QString FormatLogLine(const QString& message);

/// The program's log file, for occasional diagnostic lines from any thread. Beyond 1 MiB it is
/// cut down to its last half. A line that can't be written is lost silently.
class Log {
public:
    static void Initialize(const QString& path);
    /// Also a debug message; before Initialize only that.
    static void WriteLog(const QString& message);

private:
    static void AppendToFile(const QString& line);
};

} // namespace JqShared
