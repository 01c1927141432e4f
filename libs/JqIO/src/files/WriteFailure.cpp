#include "files/WriteFailure.h"

#include "Errors.h"

#include <QDir>
#include <QTemporaryFile>

#include <cerrno>

namespace JqIO {
namespace {

/// The folder around our own hidden files and folders: users can't find those.
QString VisiblePlace(const QString& path)
{
    return path.left(path.lastIndexOf("/."));
}

} // namespace

QString DescribeWriteFailure(int error, const QString& path)
{
    if (error == ENOSPC || error == EDQUOT)
        return "磁盘已满，无法写入：" + QDir::toNativeSeparators(VisiblePlace(path));
    if (error == EROFS || error == EACCES || error == EPERM)
        return "所在位置只读，无法写入：" + QDir::toNativeSeparators(path);
    return {};
}

void ThrowWriteFailure(const QString& path, const QString& otherwise)
{
    const QString reason = DescribeWriteFailure(errno, path);
    ThrowRuntimeError(reason.isEmpty() ? otherwise : reason);
}

void RequireSpaceIn(const QString& folder)
{
    constexpr qsizetype FullBelowBytes = 1 << 20; // what failed has freed its own part again
    QTemporaryFile probe(folder + "/.space-XXXXXX");
    const QByteArray bytes(FullBelowBytes, ' ');
    if (probe.open() && probe.write(bytes) == bytes.size() && probe.flush())
        return;
    const QString reason = DescribeWriteFailure(errno, folder);
    Require(reason.isEmpty(), reason);
}

} // namespace JqIO
