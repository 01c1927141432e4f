#pragma once

#include "DialogDriver.h"
#include "view/ViewWindow.h"

#include <QSignalSpy>
#include <osgDB/DatabasePager>

namespace JqTest {

/// Waits until the view has all the tiles that it wants and draws no more; false when it never
/// does.
[[nodiscard]] inline bool ComesToRest(Terrolan::ViewWindow& view)
{
    // Each turn of waitUntil takes a millisecond or more. Counting turns, and not the clock, keeps
    // a machine that stood still from passing for a view that did.
    constexpr int QuietTurns = 400;
    QSignalSpy frames(&view, &QOpenGLWindow::frameSwapped);
    const osgDB::DatabasePager& pager = *view.viewer()->getDatabasePager();
    int quiet = 0;
    return waitUntil([&] {
        const bool busy =
            !frames.isEmpty() || pager.getRequestsInProgress() || pager.requiresUpdateSceneGraph();
        frames.clear();
        quiet = busy ? 0 : quiet + 1;
        return quiet == QuietTurns;
    });
}

} // namespace JqTest
