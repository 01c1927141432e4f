#pragma once

#include <QString>

class QWidget;

namespace JqShared {
class BackgroundJob;
}

namespace Terrolan {

/// Until the job has ended, a dialog shows its progress, offers to cancel it and keeps all other
/// input from the window, which can still be closed. Call it just before the job starts.
void ShowLoadProgress(JqShared::BackgroundJob& job, const QString& title, const QString& text,
                      QWidget& window);

} // namespace Terrolan
