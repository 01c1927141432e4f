#pragma once

#include <QFile>

// Copies of files of any size. The target is replaced only by a whole copy.
namespace JqIO {

/// Saves `head` and then what is left of the open source.
[[nodiscard]] bool SaveWithRest(const QString& target, const QByteArray& head, QFile& source);

[[nodiscard]] bool CopyReplacing(const QString& source, const QString& target);

} // namespace JqIO
