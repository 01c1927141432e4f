#pragma once

#include <QWidget>
#include <QWindow>

/// Waiting for the window system, which answers whenever it gets a turn.
namespace JqTest {

/// False when the window never came onto the screen.
[[nodiscard]] bool waitUntilExposed(const QWindow& window);
[[nodiscard]] bool waitUntilExposed(const QWidget& widget);

/// Runs what was put off until the event loop's next turn.
void runQueuedCalls();

/// As from a file manager that would move them.
void dropFiles(QWidget& widget, const QStringList& paths);

/// Lays the shown window out, and returns once the views in it have heard of their new sizes and
/// whoever listens to them has answered.
void finishLayout(const QWidget& window);

} // namespace JqTest
