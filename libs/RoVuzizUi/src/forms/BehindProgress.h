#pragma once

#include "jobs/Progress.h"

#include <functional>

class QString;
class QWidget;

namespace JqShared {
class BackgroundJob;
}

namespace RoVuzizUi {

/// Until the job has ended, the window takes no input, but can still be closed. After a moment a
/// dialog shows the progress and offers to cancel. Call it just before the job starts.
void ShowJobProgress(JqShared::BackgroundJob& job, const QString& title, const QString& text,
                     QWidget& window);

/// Runs the work on another thread, behind such a dialog, and returns when it has ended. False once
/// it was cancelled, also by closing the window. What the work throws goes on to the caller.
[[nodiscard]] bool
RunBehindProgress(QWidget* owner, const QString& text,
                  const std::function<void(const JqShared::ProgressCallback& progress,
                                           const JqShared::CancelCallback& canceled)>& work);

} // namespace RoVuzizUi
