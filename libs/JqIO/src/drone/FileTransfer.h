#pragma once

#include "jobs/Progress.h"

#include <QString>

// Copying and moving of files that exist only once, such as those on a drone's card. Nothing is
// ever replaced, and the target appears only when it is whole and on the disk. After a failure or
// a cancel the source is where it was and there is no target.
namespace JqIO {

/// Keeps the time of the last change.
[[nodiscard]] bool CopyToNewFile(const QString& source, const QString& target,
                                 const JqShared::CancelCallback& canceled);

/// Between file systems it copies first and deletes the source last.
[[nodiscard]] bool MoveToNewFile(const QString& source, const QString& target,
                                 const JqShared::CancelCallback& canceled);

} // namespace JqIO
