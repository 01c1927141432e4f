#pragma once

#include "gnss/store/ProjectContainer.h"
#include "gnss/store/ProjectRecovery.h"

#include <QFile>
#include <QJsonObject>
#include <QLockFile>

#include <atomic>
#include <functional>
#include <mutex>

namespace JqIO::Gnss {

using PercentCallback = std::function<void(int)>;

/// All changes of one save to the work folders, under the project lock. They are prepared in a
/// folder of their own and put in place together. The replacement of the project file decides:
/// before it everything is undone, by Rollback() or, when the process dies, by the next open or
/// save, which finds the journal; after it everything stands.
class ProjectWriteTransaction {
public:
    /// Creates the work folders and takes the lock, waiting 5 s at most. Throws.
    explicit ProjectWriteTransaction(const ProjectFolder& folder);
    /// Rolls back unless committed, then frees the lock.
    ~ProjectWriteTransaction();

    const ProjectFolder& Folder() const { return m_folder; }
    /// A free name for a file that `MoveInto` will take.
    QString NewScratchPath();

    /// Each of these prepares a project file, which takes its place with the commit. Any thread may
    /// call them.
    void WriteBytes(const QByteArray& bytes, const QString& name);
    /// Does nothing when the source is that very file. Refuses a source that is a symbolic link.
    /// What lies in the project's "temp" must stay there until the commit.
    void CopyInto(const QString& source, const QString& name, const PercentCallback& progress = {});
    void MoveInto(const QString& scratchPath, const QString& name);

    /// The project file that the commit replaces stays available, in case the new one gets damaged.
    void KeepReplacedProject();
    /// Puts everything in place, the project file last, atomically and durably. Then deletes the
    /// `stale` files of the old `index`, and brings that up to date. It needn't hold the `kept`
    /// ones yet.
    void Commit(const StoredProject& project, ProjectFileNames index, const ProjectFileNames& kept,
                const QStringList& stale);

    /// Undoes every change. Returns the folder that holds the backups which could not be put
    /// back; empty when all is as it was.
    QString Rollback();

    /// Undoes or completes what a killed save has left. Does nothing while another save runs.
    static void RecoverInterruptedSaves(const ProjectFolder& folder);

private:
    /// Backs a file up before it is replaced. The backup is a hard link, so the file must never be
    /// written in place.
    void BackUp(const QString& name);
    void AppendToJournal(const QJsonObject& line);
    void FlushJournal();
    void Place(QString file, const QString& name);
    /// Nothing of it may lag behind the commit: a power cut then costs no saved file.
    void PutInPlace();

    ProjectFolder m_folder;
    QLockFile m_lock;
    QString m_commitFolder;
    QFile m_journal;
    std::atomic<int> m_scratchCount = 0;
    std::mutex m_mutex;                    // of the next
    std::map<QString, QString> m_prepared; // project file -> the file that becomes it
    Backups m_backups;
    bool m_ended = false;
};

} // namespace JqIO::Gnss
