#pragma once

#include "gnss/store/ProjectFolder.h"

#include <QStringList>

#include <map>

// How a save ends that has failed, was killed, or has succeeded. All of it can be repeated after an
// interruption. Only under the project lock.
namespace JqIO::Gnss {

/// The lines of a commit folder's journal, as docs/formats/gnss-project.md has them.
inline constexpr char JournalName[] = "/journal.jsonl";

/// There a save keeps the project file that it is about to replace.
inline constexpr char ReplacedName[] = "/replaced";

/// The name of a project file -> that of its backup in the commit folder; empty: the file is new.
using Backups = std::map<QString, QString>;

bool WriteScratchFile(const QString& path, const QByteArray& bytes);

/// Renames the backups back, which needs no free space, and removes the commit folder. Returns
/// where that folder is kept when it holds the last copy of a file; else an empty text.
QString UndoChanges(const ProjectFolder& folder, const QString& commitFolder,
                    const Backups& backups);

/// What follows the commit, and so can't fail the save: the replaced project file gets its place,
/// and the stale files go. One that can't be deleted stays in the index; when the index can't be
/// written, the journal stays, and the work is done again later.
void FinishSave(const ProjectFolder& folder, const QString& commitFolder, ProjectFileNames index,
                const QStringList& stale);

/// Whether a program may have been killed here.
bool HasLeftovers(const ProjectFolder& folder);
/// Undoes or completes what killed saves have left.
void RecoverLeftovers(const ProjectFolder& folder);

} // namespace JqIO::Gnss
