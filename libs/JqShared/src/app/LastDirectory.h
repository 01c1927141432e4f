#pragma once

#include <QSettings>
#include <QStringList>

// Where each file chooser was last: one text per key in "system/LastDirectory.ini". The file is
// opened afresh for every call, so programs in one folder share it. The folder that was used last
// in any program stands in the user's own settings, as the suite has several program folders.
// Failures are silent.
namespace JqShared {

/// The store itself, for dialogs that remember more than a path.
QSettings OpenLastDirectorySettings();

/// Where choosers without a folder of their own begin in this program, such as beside the open
/// project. Empty: in the folder that was used last, at first the user's documents.
void SetJobDirectory(const QString& folder);

/// The remembered folder while it exists, else that of the fallback's path, else the one above.
/// A fallback that is a bare file name proposes no folder.
QString LastDirectory(const QString& key, const QString& fallback = {});

/// A chooser's start path: the suggested file name in the remembered folder.
QString LastDirectoryFilePath(const QString& key, const QString& suggested = {});

/// The remembered path, else the fallback; absolute and cleaned. It may no longer exist.
QString LastFilePath(const QString& key, const QString& fallback = {});

/// Remembers the folder of a file, or a folder itself. A blank path changes nothing; without a
/// key it is only the folder used last.
void RememberLastDirectory(const QString& path, const QString& key);
void RememberLastFilePath(const QString& path, const QString& key);
void ForgetLastFilePath(const QString& key);

/// Lets the results' chooser begin in the input's folder when that isn't the one of the input
/// before: else a new job would be offered the folder, and the file names, of the last.
void FollowInput(const QString& inputPath, const QString& resultKey);

/// Several paths under one key, joined with ";". An empty list changes nothing.
QStringList LastFilePaths(const QString& key);
void RememberLastFilePaths(const QStringList& paths, const QString& key);

} // namespace JqShared
