#pragma once

#include "jobs/Progress.h"

#include <QStringList>

// Lists of the files in a folder and all its sub-folders, as absolute paths. Hidden files and
// folders are left out, and linked folders are not entered.
namespace JqIO {

enum class FileLinks { Listed, LeftOut };

/// Sorted by path. Throws when it is cancelled.
QStringList ListFilesInTree(const QString& folder, Qt::CaseSensitivity order = Qt::CaseSensitive,
                            FileLinks links = FileLinks::Listed,
                            const JqShared::CancelCallback& canceled = {});

/// The paths that end in a dot and this suffix, in any letter case.
QStringList FilterBySuffix(const QStringList& paths, const QString& suffix);

/// The two above in one.
QStringList ListFilesBySuffix(const QString& folder, const QString& suffix);

/// The deepest folder that holds all these files, given as clean absolute paths; `fallback` when
/// there is no file, or only the root is common.
QString CommonParentDirectory(QStringList paths, const QString& fallback);

} // namespace JqIO
