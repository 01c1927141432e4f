#pragma once

#include <QString>

namespace Terrolan {

/// Appends "[HH:mm:ss] message" to "data/runtime.log" and gives that line. Any thread may call. A
/// line that can't be written is lost silently.
QString AppendRuntimeLog(const QString& message);

} // namespace Terrolan
