#pragma once

#include <QByteArrayView>
#include <QFile>
#include <QString>

// The one way to save a file: write under a temporary name beside the target, flush to disk,
// close, then rename over the target, each step checked. Whatever goes wrong, be it a full disk
// or a crash, the old file stays whole. None of these creates the target's folder.
namespace JqIO {

/// The path is free, or names a file that may be written.
bool CanReplace(const QString& path);

/// `JqShared::MakeScratchPath`: a free name of its own kind, "dem.tmp-<mark>.jdem".
QString MakeTemporarySiblingPath(const QString& targetPath);

/// Waits until a file's content, or a folder's list of names, would survive a power cut.
bool FlushToDisk(const QString& path);

/// Flushes a finished, closed file to disk and puts it in the target's place in one step, with
/// the permissions of the file that it replaces. A write-protected target is refused. On failure
/// both files stay as they are.
[[nodiscard]] bool ReplaceFile(const QString& temporaryPath, const QString& targetPath);
/// The same for one of many files. Until the caller has flushed them and their folder, a power cut
/// may cost both the new content and the old.
[[nodiscard]] bool ReplaceUnflushed(const QString& temporaryPath, const QString& targetPath);

/// Creates the folder of a file with all its parents; true when it exists afterwards.
[[nodiscard]] bool EnsureParentDirectory(const QString& filePath);

/// For a file that another library writes: hand it Path(), let it close the file, then Commit().
/// Without a successful Commit the temporary file is deleted. A target that is a symbolic link
/// stays one, and the file behind it is replaced.
class PendingFile {
public:
    explicit PendingFile(const QString& targetPath);
    ~PendingFile();
    Q_DISABLE_COPY_MOVE(PendingFile)

    const QString& Path() const { return m_temporaryPath; }
    [[nodiscard]] bool Commit();

private:
    QString m_targetPath;
    QString m_temporaryPath;
};

/// For a file that is written piece by piece. The constructor opens it: ask isOpen(), write, seek
/// or put a stream on it, then Commit(). A failed write is remembered, so that testing Commit is
/// enough; a QTextStream must be flushed before. Prefer it to QSaveFile, whose commit misses a
/// disk that fills up with the last buffer.
class AtomicFile final : public QFile {
public:
    explicit AtomicFile(const QString& targetPath);

    /// Closes the file and replaces the target. After a failure errorString() has the system's
    /// reason, also that of an earlier write.
    [[nodiscard]] bool Commit();
    bool seek(qint64 position) override;

protected:
    qint64 writeData(const char* data, qint64 size) override;

private:
    void NoteFailure();

    PendingFile m_pending;
    QString m_failure; // the reason for the first one
};

enum class SaveOutcome { Saved, NotCreated, NotWritten };
/// For the user; empty when the file was saved.
QString ExportError(SaveOutcome outcome);

/// For content that is ready in memory.
[[nodiscard]] SaveOutcome SaveFile(const QString& path, QByteArrayView content);

} // namespace JqIO
