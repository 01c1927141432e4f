#pragma once

#include "update/UpdaterUi.h"

namespace Vantrel {

struct ApplyOptions {
    QString pendingPath;
    QString installRoot;        // where to undo a cut-off install even when the record is gone
    bool allowUnsigned = false; // counts only when the record says so too
    int trialMs = 10'000;       // how long the new program must stay up
};

/// Installs a staged release: undoes an install that was cut off, verifies the release again, waits
/// for the suite's programs, installs, starts the new program and goes back if that ends at once.
/// Returns 0, also when another runner is at work, or 20 to 29 for the step that failed.
int ApplyPendingUpdate(const ApplyOptions& options, IUpdaterUi& ui);

} // namespace Vantrel
