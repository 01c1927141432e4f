#pragma once

#include <QString>

namespace Terrolan {

/// For functions that answer false and, when `error` is given, say why.
inline bool FailWith(QString* error, const QString& text)
{
    if (error)
        *error = text;
    return false;
}

} // namespace Terrolan
