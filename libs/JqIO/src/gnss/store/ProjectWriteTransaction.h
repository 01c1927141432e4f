#pragma once

#include "gnss/store/ProjectContainer.h"
#include "gnss/store/ProjectRecovery.h"

#include <QFile>
#include <QJsonObject>
#include <QLockFile>
#include <QSet>

#include <functional>

namespace JqIO::Gnss {

using PercentCallback = std::function<void(int)>;

/// All changes of one save to the work folders, under the project lock. The replacement of the
/// project file decides: before it everything is undone, by Rollback() or, when the process dies,
/// by the next open or save, which finds the journal; after it everything stands.
class ProjectWriteTransaction {
public:
    /// Creates the work folders and takes the lock, waiting 5 s at most. Throws.
    explicit ProjectWriteTransaction(const ProjectFolder& folder);
    /// Rolls back unless committed, then frees the lock.
    ~ProjectWriteTransaction();

    const ProjectFolder& Folder() const { return m_folder; }
    /// A place for a file that is only needed during the save.
    QString ScratchPath(const QString& fileName) const;

    /// Each of these replaces one project file, atomically.
    void WriteBytes(const QByteArray& bytes, const QString& name);
    /// Does nothing when the source is that very file. Refuses a source that is a symbolic link.
    void CopyInto(const QString& source, const QString& name, const PercentCallback& progress = {});
    void MoveInto(const QString& scratchPath, const QString& name);

    /// The project file that the commit replaces stays available, in case the new one gets damaged.
    void KeepReplacedProject();
    /// Replaces the project file, atomically and durably. Then deletes the `stale` files of the old
    /// `index`, and brings that up to date. It needn't hold the `kept` ones yet.
    void Commit(const StoredProject& project, ProjectFileNames index, const ProjectFileNames& kept,
                const QStringList& stale);

    /// Undoes every change. Returns the folder that holds the backups which could not be put
    /// back; empty when all is as it was.
    QString Rollback();

    /// Undoes or completes what a killed save has left. Does nothing while another save runs.
    static void RecoverInterruptedSaves(const ProjectFolder& folder);

private:
    /// Backs a file up before its first change. The backup is a hard link, so the file must then
    /// be replaced, never written in place.
    void Track(const QString& name);
    void AppendToJournal(const QJsonObject& line, bool durable);
    /// Before the commit, which nothing may lag behind: a power cut then costs no saved file.
    void FlushChanges();

    ProjectFolder m_folder;
    QLockFile m_lock;
    QString m_commitFolder;
    QFile m_journal;
    Backups m_backups;
    QSet<QString> m_unflushed;
    bool m_ended = false;
};

} // namespace JqIO::Gnss
