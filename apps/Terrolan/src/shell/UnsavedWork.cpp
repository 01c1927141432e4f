#include "shell/UnsavedWork.h"

namespace Terrolan {

QStringList UnsavedWork::list() const
{
    QStringList works;
    for (const auto& describe : m_holders)
        works << describe();
    return works;
}

} // namespace Terrolan
