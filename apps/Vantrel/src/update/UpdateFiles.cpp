#include "update/UpdateFiles.h"

#include "files/AtomicFile.h"
#include "files/Sha256Digest.h"
#include "update/UpdateError.h"

#include <QDir>
#include <QFileInfo>

namespace Vantrel {
namespace {

/// False when the file can't be read to its end or `consume` refuses a block.
bool ReadInBlocks(const QString& path, const KeepAlive& keepAlive,
                  const std::function<bool(const char*, qint64)>& consume)
{
    constexpr qint64 BlockBytes = 256 * 1024;
    QFile file(path);
    if (!QFileInfo(path).isFile() || !file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return false;
    QByteArray block(BlockBytes, Qt::Uninitialized);
    for (;;) {
        const qint64 count = file.read(block.data(), BlockBytes);
        if (count <= 0)
            return count == 0;
        if (!consume(block.constData(), count))
            return false;
        keepAlive();
    }
}

/// Never writes through a leftover, which may be a link to another file. Rights are given to the
/// open file, because its name may have got another one by then.
bool OpenAsNew(QFile& file, std::optional<QFile::Permissions> rights)
{
    QFile::remove(file.fileName());
    return file.open(QIODevice::WriteOnly | QIODevice::NewOnly | QIODevice::Unbuffered) &&
           (!rights || file.setPermissions(*rights));
}

} // namespace

void SaveFileAtomically(const QString& path, const QByteArray& bytes)
{
    if (!JqIO::EnsureParentDirectory(path))
        throw UpdateError(QString("无法创建目录：%1").arg(QFileInfo(path).absolutePath()));
    if (JqIO::SaveFile(path, bytes) != JqIO::SaveOutcome::Saved)
        throw UpdateError(QString("无法保存文件：%1").arg(path));
}

QString FileSha256Hex(const QString& path, const KeepAlive& keepAlive)
{
    JqIO::Sha256Digest digest;
    const auto add = [&](const char* data, qint64 count) {
        digest.Add({data, count});
        return true;
    };
    return ReadInBlocks(path, keepAlive, add) ? QString::fromStdString(digest.HexDigest())
                                              : QString();
}

bool HoldsContentOf(const QString& path, const UpdateFile& file, const KeepAlive& keepAlive)
{
    return QFileInfo(path).size() == file.size && FileSha256Hex(path, keepAlive) == file.sha256;
}

QString StagedFilePath(const QString& stagingRoot, const QString& sha256)
{
    return QDir(stagingRoot).absoluteFilePath(QString("files/%1.bin").arg(sha256.toLower()));
}

bool WriteDurably(const QString& target, const QByteArray& bytes,
                  std::optional<QFile::Permissions> rights)
{
    QFile file(target);
    return OpenAsNew(file, rights) && file.write(bytes) == bytes.size() &&
           JqIO::FlushToDisk(target);
}

bool CopyDurably(const QString& source, const QString& target,
                 std::optional<QFile::Permissions> rights, const KeepAlive& keepAlive)
{
    QFile copy(target);
    const auto write = [&](const char* data, qint64 count) {
        return copy.write(data, count) == count;
    };
    return OpenAsNew(copy, rights) && ReadInBlocks(source, keepAlive, write) &&
           JqIO::FlushToDisk(target);
}

} // namespace Vantrel
