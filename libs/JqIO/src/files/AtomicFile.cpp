#include "files/AtomicFile.h"

#include "app/ScratchFiles.h"
#include "text/Utf8.h"

#include <QDir>
#include <QFileInfo>

#include <cerrno>
#include <cstdio>

#include <fcntl.h>
#include <unistd.h>

namespace JqIO {
namespace {

QString FileBehindLink(const QString& path)
{
    const QFileInfo file(path);
    return file.isSymLink() && file.exists() ? file.canonicalFilePath() : path;
}

} // namespace

bool CanReplace(const QString& path)
{
    const QFileInfo target(path);
    return !target.fileName().isEmpty() &&
           (!target.exists() || (target.isFile() && target.isWritable()));
}

QString MakeTemporarySiblingPath(const QString& targetPath)
{
    return ToQString(JqShared::MakeScratchPath(ToUtf8StdString(targetPath)));
}

bool FlushToDisk(const QString& path)
{
    const int handle = ::open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC);
    if (handle < 0)
        return false;
    // Some network file systems have no such call; that is no failed write.
    const bool flushed = ::fsync(handle) == 0 || errno == EINVAL || errno == ENOTSUP;
    return ::close(handle) == 0 && flushed;
}

bool ReplaceUnflushed(const QString& temporaryPath, const QString& targetPath)
{
    if (QFile::exists(targetPath)) {
        if (!CanReplace(targetPath))
            return false;
        QFile::setPermissions(temporaryPath, QFile::permissions(targetPath));
    }
    return std::rename(QFile::encodeName(temporaryPath).constData(),
                       QFile::encodeName(targetPath).constData()) == 0;
}

bool ReplaceFile(const QString& temporaryPath, const QString& targetPath)
{
    if (!FlushToDisk(temporaryPath) || !ReplaceUnflushed(temporaryPath, targetPath))
        return false;
    // Lets the new name outlast a power cut. Should this fail, either file is still whole.
    FlushToDisk(QFileInfo(targetPath).absolutePath());
    return true;
}

bool EnsureParentDirectory(const QString& filePath)
{
    return !filePath.isEmpty() && QDir().mkpath(QFileInfo(filePath).absolutePath());
}

PendingFile::PendingFile(const QString& targetPath)
    : m_targetPath(FileBehindLink(targetPath)),
      m_temporaryPath(MakeTemporarySiblingPath(m_targetPath))
{
}

PendingFile::~PendingFile()
{
    QFile::remove(m_temporaryPath);
}

bool PendingFile::Commit()
{
    return ReplaceFile(m_temporaryPath, m_targetPath);
}

AtomicFile::AtomicFile(const QString& targetPath) : m_pending(targetPath)
{
    setFileName(m_pending.Path());
    if (!CanReplace(targetPath))
        setErrorString(m_failure = qt_error_string(EACCES));
    else if (!open(WriteOnly | NewOnly))
        m_failure = errorString();
}

bool AtomicFile::Commit()
{
    if (isOpen() && !flush())
        NoteFailure();
    close();
    if (m_failure.isEmpty() && (error() != NoError || !m_pending.Commit()))
        NoteFailure();
    setErrorString(m_failure); // closing has cleared it
    return m_failure.isEmpty();
}

/// By the system's own number: QFile knows no reason for a write that a full disk cuts short.
void AtomicFile::NoteFailure()
{
    if (m_failure.isEmpty())
        m_failure = qt_error_string();
}

bool AtomicFile::seek(qint64 position)
{
    const bool moved = QFile::seek(position);
    if (!moved)
        NoteFailure();
    return moved;
}

qint64 AtomicFile::writeData(const char* data, qint64 size)
{
    const qint64 written = QFile::writeData(data, size);
    if (written != size)
        NoteFailure();
    return written;
}

SaveOutcome SaveFile(const QString& path, QByteArrayView content)
{
    AtomicFile file(path);
    if (!file.isOpen())
        return SaveOutcome::NotCreated;
    if (!content.isEmpty())
        file.write(content.data(), content.size());
    return file.Commit() ? SaveOutcome::Saved : SaveOutcome::NotWritten;
}

QString ExportError(SaveOutcome outcome)
{
    if (outcome == SaveOutcome::Saved)
        return {};
    return outcome == SaveOutcome::NotCreated ? "无法创建导出文件" : "导出文件保存失败";
}

} // namespace JqIO
