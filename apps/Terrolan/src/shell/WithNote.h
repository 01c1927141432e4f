#pragma once

#include <QString>

namespace Terrolan {

/// What was done, and what the user should know of it, if anything.
inline QString WithNote(const QString& done, const QString& note)
{
    return note.isEmpty() ? done : QString("%1；%2").arg(done, note);
}

} // namespace Terrolan
