#pragma once

#include "update/UpdateFiles.h"

namespace Vantrel {

struct UpdatePlan {
    QList<UpdateFile> changedFiles; // to download and install
    QList<UpdateFile> retiredFiles; // to remove
    QStringList editions;           // that have either, sorted
    qint64 downloadBytes = 0;       // content that several files share counts once
};

/// What turns the tree into `release`. Users' own things stay: files that no manifest lists,
/// mutable files that exist, and dropped files that were changed on disk. Editions whose folder is
/// missing are left out. Writes nothing. Throws UpdateError.
UpdatePlan PlanUpdate(const QString& installRoot, const UpdateManifest& release,
                      const std::optional<UpdateManifest>& installed,
                      const KeepAlive& keepAlive = DoNothing);

/// A folder that the plan changes and this user may not; empty when there is none.
QString FindReadOnlyFolder(const QString& installRoot, const UpdatePlan& plan);

/// The programs that must have ended before these editions are replaced.
QStringList ProgramsOfEditions(const UpdateManifest& manifest, const QStringList& editions);

/// Those of `programs` that run from this installation, whatever the letter case; each once,
/// sorted.
QStringList RunningUpdateProcesses(const QStringList& programs, const QString& installRoot);

} // namespace Vantrel
