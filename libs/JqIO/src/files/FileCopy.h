#pragma once

#include <QString>

// Copies of files of any size. The target is replaced only by a whole copy.
namespace JqIO {

[[nodiscard]] bool CopyReplacing(const QString& source, const QString& target);

} // namespace JqIO
