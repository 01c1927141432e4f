#pragma once

#include <QApplication>
#include <QMessageBox>
#include <QTimer>

namespace Terrolan {

/// While it lives, no message box waits for a user: its text goes to the error output, and the
/// box is closed.
class MessageBoxCloser {
public:
    MessageBoxCloser()
    {
        m_timer.callOnTimeout([] {
            if (auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget())) {
                qWarning("%s", qUtf8Printable(box->text()));
                box->reject();
            }
        });
        m_timer.start(100);
    }

private:
    QTimer m_timer;
};

} // namespace Terrolan
