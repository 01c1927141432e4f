#include "shell/DualViewSync.h"

#include <utility>

namespace Terrolan {

void DualViewSync::start(ViewKind leader, Time now)
{
    *this = {};
    m_lastUse[leader] = now;
}

ViewKind DualViewSync::lastUsedView() const
{
    return m_lastUse[ViewKind::Projected] < m_lastUse[ViewKind::Planar] ? ViewKind::Planar
                                                                        : ViewKind::Projected;
}

std::optional<ViewKind> DualViewSync::takeLeader(Time now)
{
    const bool first = !std::exchange(m_synced, true);
    const ViewKind last = lastUsedView();
    const bool isRecent =
        m_lastUse[last] && now - *m_lastUse[last] <= std::chrono::milliseconds(600);
    return first || isRecent ? std::optional(last) : std::nullopt;
}

} // namespace Terrolan
