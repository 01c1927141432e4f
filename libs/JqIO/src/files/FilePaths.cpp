#include "files/FilePaths.h"

#include "Errors.h"
#include "text/Utf8.h"

#include <QFileInfo>

#include <filesystem>

namespace JqIO {

std::string AbsolutePath(const std::string& path)
{
    return QFileInfo(ToQString(path)).absoluteFilePath().toStdString();
}

bool IsPathTaken(const QString& path)
{
    const QFileInfo file(path);
    return file.exists() || file.isSymLink();
}

bool IsSameFile(const QString& first, const QString& second)
{
    std::error_code missing;
    return std::filesystem::equivalent(first.toStdString(), second.toStdString(), missing);
}

void RequireOtherFile(const std::string& input, const std::string& output)
{
    Require(!IsSameFile(ToQString(input), ToQString(output)), "输出文件不能与输入文件相同");
}

} // namespace JqIO
