#include "files/WriteFailure.h"

#include "Errors.h"

#include <QDir>

#include <cerrno>

namespace JqIO {

QString DescribeWriteFailure(int error, const QString& path)
{
    const QString place = QDir::toNativeSeparators(path);
    if (error == ENOSPC || error == EDQUOT)
        return "磁盘已满，无法写入：" + place;
    if (error == EROFS || error == EACCES || error == EPERM)
        return "所在位置只读，无法写入：" + place;
    return {};
}

void ThrowWriteFailure(const QString& path, const QString& otherwise)
{
    const QString reason = DescribeWriteFailure(errno, path);
    ThrowRuntimeError(reason.isEmpty() ? otherwise : reason);
}

} // namespace JqIO
