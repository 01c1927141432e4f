#include "drone/FileTransfer.h"

#include "files/AtomicFile.h"
#include "files/FilePaths.h"

#include <QFileInfo>

#include <cerrno>
#include <cstdio>

#include <fcntl.h>

namespace JqIO {
namespace {

constexpr qint64 BlockBytes = 1 << 20;

bool RenameWithoutReplacing(const QString& source, const QString& target)
{
    const QByteArray from = QFile::encodeName(source), to = QFile::encodeName(target);
    if (::renameat2(AT_FDCWD, from.data(), AT_FDCWD, to.data(), RENAME_NOREPLACE) == 0)
        return true;
    // Some network file systems don't know the flag.
    return (errno == EINVAL || errno == ENOSYS) && !IsPathTaken(target) &&
           std::rename(from.data(), to.data()) == 0;
}

bool CopyContent(const QString& source, const QString& target, const TransferCallbacks& callbacks)
{
    QFile input(source), output(target);
    if (!input.open(QFile::ReadOnly | QFile::Unbuffered) ||
        !output.open(QFile::WriteOnly | QFile::NewOnly | QFile::Unbuffered))
        return false;
    QByteArray block(BlockBytes, Qt::Uninitialized);
    while (const qint64 size = input.read(block.data(), BlockBytes)) {
        if (size < 0 || JqShared::IsCanceled(callbacks.canceled) ||
            output.write(block.data(), size) != size)
            return false;
        callbacks.copied(size);
    }
    if (output.pos() != input.size())
        return false;
    output.setFileTime(input.fileTime(QFile::FileModificationTime), QFile::FileModificationTime);
    const bool isOnDisk =
        FlushToDisk(target); // still open, so that no earlier failure is forgotten
    output.close();
    return isOnDisk && output.error() == QFile::NoError;
}

} // namespace

bool CopyToNewFile(const QString& source, const QString& target, const TransferCallbacks& callbacks)
{
    // Deletes what is left. After a kill the half file must not pass for one of its kind.
    const PendingFile copy(target + ".part");
    return CopyContent(source, copy.Path(), callbacks) &&
           RenameWithoutReplacing(copy.Path(), target);
}

bool MoveToNewFile(const QString& source, const QString& target, const TransferCallbacks& callbacks)
{
    if (RenameWithoutReplacing(source, target))
        return true;
    if (!CopyToNewFile(source, target, callbacks))
        return false;
    if (FlushToDisk(QFileInfo(target).absolutePath()) && QFile::remove(source))
        return true;
    // A share may report a failure for a file that it did delete. The copy is then the only one.
    if (QFile::exists(source))
        QFile::remove(target);
    return false;
}

} // namespace JqIO
