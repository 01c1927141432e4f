#pragma once

#include <QString>

class QWidget;

namespace JqShared {
class BackgroundJob;
}

namespace Terrolan {

/// Until the job has ended, the window takes no input, but can still be closed. After a moment a
/// dialog shows the progress and offers to cancel. Call it just before the job starts.
void ShowLoadProgress(JqShared::BackgroundJob& job, const QString& title, const QString& text,
                      QWidget& window);

} // namespace Terrolan
