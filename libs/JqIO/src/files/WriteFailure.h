#pragma once

#include "Errors.h"

#include <QFileInfo>
#include <QString>

namespace JqIO {

/// The user's sentence when a full or write-protected disk is to blame: an `errno` and the file or
/// folder that was to be written. Else an empty text.
QString DescribeWriteFailure(int error, const QString& path);

/// Stops with that sentence, or with `otherwise`. Call it right after the failure.
[[noreturn]] void ThrowWriteFailure(const QString& path, const QString& otherwise);

/// For a failure that came without its reason, such as another program's: stops with the sentence
/// when nothing more can be written to the folder.
void RequireSpaceIn(const QString& folder);

/// Runs work that writes a large file or its scratch file. When it fails and the disk is full, the
/// user reads that. Create the file outside: once it is deleted, there is room again.
void WriteTo(const QString& path, const auto& work)
{
    try {
        work();
    } catch (const JqShared::Canceled&) {
        throw;
    } catch (...) {
        RequireSpaceIn(QFileInfo(path).absolutePath());
        throw;
    }
}

} // namespace JqIO
