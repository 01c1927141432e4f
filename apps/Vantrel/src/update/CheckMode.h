#pragma once

#include "update/UpdaterUi.h"

namespace Vantrel {

/// Looks for a newer release, asks the user, stages its changed files and starts the runner. An
/// install that was cut off comes before all that: the runner is started on it again.
/// Changes nothing in the install root. Returns 0, or 2 to 11 for the step that failed.
int RunUpdateCheck(const QStringList& arguments, IUpdaterUi& ui);

} // namespace Vantrel
