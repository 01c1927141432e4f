#pragma once

#include <QList>
#include <QString>

namespace Tobrisk {

/// The name under which the desktop knows the launcher, and of its desktop entry.
inline const QString LauncherId = "RoVuziz.Launcher";
inline const QString SuiteTitle = "Jq 测绘";

struct LauncherProgram {
    QString id; // on the command line and in the settings
    QString caption;
    QString relativePath; // below the launcher's folder
    QString purpose;      // beside the caption in the menu
};

/// In menu order; the hub comes first.
const QList<LauncherProgram>& LauncherPrograms();

/// Null for an id that is not in the table; letter case counts.
const LauncherProgram* FindProgram(const QString& id);

/// What this user started last; the hub when that is not known.
const LauncherProgram& LastProgramEntry();
void StoreLastProgram(const LauncherProgram& program);

/// Whether the process carries its identity and the table is sound.
bool RunLauncherSelfTest();

} // namespace Tobrisk
