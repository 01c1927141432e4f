#pragma once

#include "jobs/Progress.h"

#include <functional>

class QString;
class QWidget;

namespace RoVuzizUi {

/// Runs the work on another thread and returns when it has ended, while the window takes no input.
/// What takes longer than a moment shows its progress and can be cancelled: then false, once the
/// work has thrown `Canceled`. Whatever else it throws goes on to the caller.
[[nodiscard]] bool
RunBehindProgress(QWidget* owner, const QString& text,
                  const std::function<void(const JqShared::ProgressCallback& progress,
                                           const JqShared::CancelCallback& canceled)>& work);

} // namespace RoVuzizUi
