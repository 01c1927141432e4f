#pragma once

#include "update/UpdateManifest.h"

#include <QFile>

#include <functional>
#include <optional>

namespace Vantrel {

/// Called between the blocks of long file work, so that a dialog can repaint. Must not throw.
using KeepAlive = std::function<void()>;

inline void DoNothing() {}

/// Creates the folder; the target is replaced only once all bytes are on disk. Throws UpdateError.
void SaveFileAtomically(const QString& path, const QByteArray& bytes);

/// 64 lower-case digits, read block by block; empty when the file can't be read.
QString FileSha256Hex(const QString& path, const KeepAlive& keepAlive = DoNothing);

/// Whether a regular file with the entry's size and hash lies at `path`.
bool HoldsContentOf(const QString& path, const UpdateFile& file, const KeepAlive& keepAlive);

/// Where a downloaded file waits: once for each distinct content.
QString StagedFilePath(const QString& stagingRoot, const QString& sha256);

/// Writes a new file, under its own name from the start, and flushes it to disk.
bool WriteDurably(const QString& target, const QByteArray& bytes,
                  std::optional<QFile::Permissions> rights);

/// Writes a new file `target` with the content of `source` and flushes it to disk.
bool CopyDurably(const QString& source, const QString& target,
                 std::optional<QFile::Permissions> rights, const KeepAlive& keepAlive);

} // namespace Vantrel
