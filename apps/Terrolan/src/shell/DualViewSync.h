#pragma once

#include "view/ViewKind.h"

#include <chrono>
#include <optional>

namespace Terrolan {

/// Decides which side of the dual view the other one follows.
class DualViewSync {
public:
    using Time = std::chrono::steady_clock::time_point;

    /// Forgets all that went before; `leader` counts as the view used last.
    void start(ViewKind leader, Time now);
    void noteInteraction(ViewKind view, Time now) { m_lastUse[view] = now; }

    /// The projected view on a tie.
    ViewKind lastUsedView() const;

    /// The view to copy from now; nothing when both have been at rest for 600 ms.
    std::optional<ViewKind> takeLeader(Time now);

private:
    PerView<std::optional<Time>> m_lastUse;
    bool m_synced = false;
};

} // namespace Terrolan
