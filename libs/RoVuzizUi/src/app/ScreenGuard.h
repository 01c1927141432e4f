#pragma once

#include <QObject>

namespace RoVuzizUi {

/// Opens no window larger than its screen: on a notebook, a dialog's buttons would lie below the
/// edge. An event filter for the whole application.
class ScreenGuard : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject* watched, QEvent* event) override;
};

/// What a window's content may take on its screen, beside the desktop's panels and its own frame.
QRect RoomOnScreen(const QWidget& window);

} // namespace RoVuzizUi
