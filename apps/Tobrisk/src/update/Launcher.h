#pragma once

#include "update/LauncherPrograms.h"
#include "update/LauncherShell.h"

namespace Tobrisk {

/// The suite's front door: does what a command line asks, or shows the menu. It starts programs and
/// does not wait for them; update checks are left to the hub. Functions return the exit code.
class Launcher {
public:
    /// `launcherPath` is empty when it can't be read.
    Launcher(const QString& launcherPath, ILauncherShell& shell);

    /// The arguments after the program's name.
    int run(const QStringList& arguments);

private:
    int launchTableProgram(const LauncherProgram& program);
    int launchById(const QString& id);
    int checkForUpdates();
    int showProgramMenu();
    int showLauncherProperties();
    int createDesktopShortcut();
    int removeDesktopShortcut();
    int report(bool succeeded, const QString& title, const QString& text);
    bool startHubUpdateCheck(const LauncherProgram& restartTarget, bool manual);
    QString pathOf(const LauncherProgram& program) const;

    QString m_launcherPath;
    ILauncherShell& m_shell;
};

} // namespace Tobrisk
