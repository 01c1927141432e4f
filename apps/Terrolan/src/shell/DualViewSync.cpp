#include "shell/DualViewSync.h"

#include <utility>

namespace Terrolan {

void DualViewSync::start(ViewKind leader, Time now)
{
    *this = {};
    m_lastUse[leader] = now;
    m_projectedStarts = leader == ViewKind::Projected;
}

ViewKind DualViewSync::lastUsedView() const
{
    return m_lastUse[ViewKind::Projected] < m_lastUse[ViewKind::Planar] ? ViewKind::Planar
                                                                        : ViewKind::Projected;
}

std::optional<ViewKind> DualViewSync::takeLeader(Time now)
{
    const bool first = !std::exchange(m_synced, true);
    if (first && m_projectedStarts)
        return ViewKind::Projected;
    const ViewKind last = lastUsedView();
    if (m_lastUse[last] && now - *m_lastUse[last] <= std::chrono::milliseconds(600))
        return last;
    return first ? std::optional(ViewKind::Planar) : std::nullopt;
}

} // namespace Terrolan
