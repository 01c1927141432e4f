#pragma once

#include <QString>

namespace Gorvath {

/// Does what the request file asks (docs/gnss-worker-protocol.md) and writes the result file, after
/// a failure too. True when the work succeeded and its result is on disk. Never throws.
[[nodiscard]] bool ServeRequest(const QString& requestPath, const QString& resultPath);

} // namespace Gorvath
