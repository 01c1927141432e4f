#include "app/ScreenGuard.h"

#include <QEvent>
#include <QScreen>
#include <QWidget>

namespace RoVuzizUi {

QRect RoomOnScreen(const QWidget& window)
{
    // The frame has no size before the window is shown.
    return window.screen()->availableGeometry().adjusted(0, 0, -8, -40);
}

bool ScreenGuard::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::Show && !event->spontaneous() && watched->isWidgetType()) {
        auto* window = static_cast<QWidget*>(watched);
        const bool hasFrame =
            window->windowType() == Qt::Window || window->windowType() == Qt::Dialog;
        if (hasFrame && !window->isMaximized() && !window->isFullScreen()) {
            const QSize room = RoomOnScreen(*window).size();
            if (const QSize least = window->minimumSize(); least.boundedTo(room) != least)
                window->setMinimumSize(least.boundedTo(room));
            if (const QSize size = window->size(); size.boundedTo(room) != size)
                window->resize(size.boundedTo(room));
        }
    }
    return QObject::eventFilter(watched, event);
}

} // namespace RoVuzizUi
