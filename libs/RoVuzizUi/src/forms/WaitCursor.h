#pragma once

#include <QCursor>
#include <QGuiApplication>

namespace RoVuzizUi {

/// Shows the busy cursor while it lives: for work that stays on the window's thread.
class WaitCursor {
public:
    WaitCursor() { QGuiApplication::setOverrideCursor(Qt::WaitCursor); }
    ~WaitCursor() { QGuiApplication::restoreOverrideCursor(); }
    Q_DISABLE_COPY_MOVE(WaitCursor)
};

} // namespace RoVuzizUi
