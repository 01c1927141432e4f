#pragma once

#include <QString>
#include <QStringList>

namespace JqShared {

/// The folder of the running program. Needs no application object; any thread may ask.
QString ProgramDirectory();

/// Lets a test stand in another program folder, with settings and neighbours of its own.
/// An empty path brings the real one back.
void SetProgramDirectory(const QString& path);

/// "system" in the program folder: settings, log and default parameters. May not exist yet.
QString SystemDirectoryPath();

/// The program folder or its parent, whichever holds `entry`; else empty. The launcher stands in
/// the root of an installed tree, every other program one level below.
QString FindInstalledTreeWith(const QString& entry);

/// The folder that holds "samples": a source tree above the program folder or the working
/// folder, else the installed tree around the program, else the working folder.
QString FindSuiteRootDirectory();
QString SuiteRootFilePath(const QString& relativePath);

/// The absolute path of the first candidate that is a folder; empty when none is.
QString FindFirstExistingDirectory(const QStringList& candidates);

/// The path under which other machines reach a file. A share is mounted into the one file tree
/// here, so there is no drive letter or host name to resolve and the path is its own network form.
inline QString NetworkFormOfPath(const QString& path)
{
    return path;
}

} // namespace JqShared
