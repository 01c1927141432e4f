#include "hub/HubStart.h"

#include "app/UpdateCheck.h"
#include "app/UpdaterStart.h"

#include <QApplication>
#include <QTimer>

namespace Jq {

HubOptions ReadHubOptions(const QStringList& arguments)
{
    HubOptions options;
    for (qsizetype i = 1; i < arguments.size(); ++i) {
        if (arguments[i] == "--launcher-startup")
            options.launcherStartup = true;
        else if (arguments[i] == "--background-update-check")
            options.backgroundUpdateCheck = true;
        else if (arguments[i] == "--manual-update-check")
            options.manualUpdateCheck = true;
        else if (arguments[i] == "--restart-target")
            options.restartTarget = arguments.value(++i);
    }
    return options;
}

int RunBackgroundUpdateCheck(const HubOptions& options)
{
    const bool automatic = !options.manualUpdateCheck;
    if (JqShared::StartUpdater({.silent = automatic,
                                .startupCheck = automatic,
                                .launchPath = options.restartTarget,
                                .owner = qApp,
                                .finished = [] { QTimer::singleShot(0, &QApplication::quit); }}))
        return QApplication::exec();
    if (options.manualUpdateCheck)
        RoVuzizUi::WarnOfMissingUpdater(nullptr);
    return 0;
}

void ScheduleStartupUpdateCheck(const HubOptions& options)
{
    QTimer::singleShot(0, qApp, [target = options.restartTarget] {
        JqShared::StartUpdater({.silent = true, .startupCheck = true, .launchPath = target});
    });
}

} // namespace Jq
