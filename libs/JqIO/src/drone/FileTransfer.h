#pragma once

#include "jobs/Progress.h"

#include <QString>

// Copying and moving of files that exist only once, such as those on a drone's card. Nothing is
// ever replaced, and the target appears only when it is whole and on the disk. After a failure or
// a cancel the source is where it was and there is no target.
namespace JqIO {

struct TransferCallbacks {
    JqShared::CancelCallback canceled = {};
    std::function<void(qint64 bytes)> copied = [](qint64) {}; ///< after each piece
};

/// Keeps the time of the last change.
[[nodiscard]] bool CopyToNewFile(const QString& source, const QString& target,
                                 const TransferCallbacks& callbacks);

/// Between file systems it copies first and deletes the source last.
[[nodiscard]] bool MoveToNewFile(const QString& source, const QString& target,
                                 const TransferCallbacks& callbacks);

} // namespace JqIO
