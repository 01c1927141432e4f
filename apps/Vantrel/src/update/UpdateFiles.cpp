#include "update/UpdateFiles.h"

#include "files/AtomicFile.h"
#include "update/UpdateError.h"

#include <QDir>
#include <QFileInfo>

#include <openssl/evp.h>

#include <memory>

namespace Vantrel {
namespace {

/// False when the file can't be read to its end or `consume` refuses a block.
bool readInBlocks(const QString& path, const KeepAlive& keepAlive,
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

/// Never writes through a leftover, which may be a link to another file.
bool openAsNew(QFile& file)
{
    QFile::remove(file.fileName());
    return file.open(QIODevice::WriteOnly | QIODevice::NewOnly | QIODevice::Unbuffered);
}

} // namespace

std::optional<QByteArray> readWholeFile(const QString& path)
{
    QFile file(path);
    if (path.isEmpty() || !file.open(QIODevice::ReadOnly))
        return std::nullopt;
    return file.readAll();
}

void saveFileAtomically(const QString& path, const QByteArray& bytes)
{
    if (!JqIO::EnsureParentDirectory(path))
        throw UpdateError(QString("无法创建目录：%1").arg(QFileInfo(path).absolutePath()));
    if (JqIO::SaveFile(path, bytes) != JqIO::SaveOutcome::Saved)
        throw UpdateError(QString("无法保存文件：%1").arg(path));
}

QString fileSha256Hex(const QString& path, const KeepAlive& keepAlive)
{
    // OpenSSL uses the processor's SHA instructions; a release is about 1 GB.
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> hash(EVP_MD_CTX_new(),
                                                                       EVP_MD_CTX_free);
    const auto add = [&](const char* data, qint64 count) {
        return EVP_DigestUpdate(hash.get(), data, static_cast<size_t>(count)) == 1;
    };
    QByteArray digest(32, Qt::Uninitialized);
    if (EVP_DigestInit_ex(hash.get(), EVP_sha256(), nullptr) != 1 ||
        !readInBlocks(path, keepAlive, add) ||
        EVP_DigestFinal_ex(hash.get(), reinterpret_cast<uchar*>(digest.data()), nullptr) != 1)
        return {};
    return digest.toHex();
}

bool holdsContentOf(const QString& path, const UpdateFile& file, const KeepAlive& keepAlive)
{
    return QFileInfo(path).size() == file.size && fileSha256Hex(path, keepAlive) == file.sha256;
}

QString stagedFilePath(const QString& stagingRoot, const QString& sha256)
{
    return QDir(stagingRoot).absoluteFilePath(QString("files/%1.bin").arg(sha256.toLower()));
}

bool isSameFolder(const QString& a, const QString& b)
{
    const QString canonical = QFileInfo(a).canonicalFilePath();
    return !canonical.isEmpty() && canonical == QFileInfo(b).canonicalFilePath();
}

bool writeDurably(const QString& target, const QByteArray& bytes)
{
    QFile file(target);
    return openAsNew(file) && file.write(bytes) == bytes.size() && JqIO::FlushToDisk(target);
}

bool copyDurably(const QString& source, const QString& target, const KeepAlive& keepAlive)
{
    QFile copy(target);
    const auto write = [&](const char* data, qint64 count) {
        return copy.write(data, count) == count;
    };
    return openAsNew(copy) && readInBlocks(source, keepAlive, write) && JqIO::FlushToDisk(target);
}

} // namespace Vantrel
