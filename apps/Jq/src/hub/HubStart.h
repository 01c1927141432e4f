#pragma once

#include <QStringList>

namespace Jq {

/// What the launcher asks of the hub on its command line.
struct HubOptions {
    bool launcherStartup = false;       // the window, and one silent update check
    bool backgroundUpdateCheck = false; // no window, only the check
    bool manualUpdateCheck = false;     // the user asked for that check, so it isn't silent
    QString restartTarget;              // what the updater starts afterwards; it checks the path
};

/// Options are compared exactly; anything else is ignored.
HubOptions ReadHubOptions(const QStringList& arguments);

/// Runs the updater and waits for it in the event loop; gives the exit code.
int RunBackgroundUpdateCheck(const HubOptions& options);

/// One silent check as soon as the event loop runs.
void ScheduleStartupUpdateCheck(const HubOptions& options);

} // namespace Jq
