#include "gnss/exports/ResultFiles.h"

#include "Errors.h"
#include "files/AtomicFile.h"
#include "text/Utf8.h"

#include <QDir>

namespace JqIO::Gnss {
namespace {

void WriteUtf8TextFile(const std::string& path, const std::string& text)
{
    const auto stop = [&path](const char* what, const QString& reason) {
        ThrowRuntimeError(what + path + "；" + reason.toStdString());
    };
    AtomicFile file(ToQString(path));
    if (!file.isOpen())
        stop("无法写入：", file.errorString());
    file.write(text.data(), std::ssize(text));
    if (!file.Commit())
        stop("保存失败：", file.errorString());
}

} // namespace

void WriteResultFiles(const std::string& folder, const std::map<std::string, std::string>& files,
                      FolderRule rule)
{
    Require(!folder.empty(), "无法创建输出目录"); // QDir would take the working directory
    const QDir directory(ToQString(folder));
    Require(rule != FolderRule::MustBeEmpty ||
                directory.isEmpty(QDir::AllEntries | QDir::Hidden | QDir::System |
                                  QDir::NoDotAndDotDot),
            "请选择新的或空的成果目录");
    for (const auto& [name, text] : files)
        Require(!directory.exists(ToQString(name)), "目标文件已存在：" + name);
    const bool isNew = !directory.exists();
    Require(directory.mkpath("."), "无法创建输出目录");

    QStringList written;
    try {
        for (const auto& [name, text] : files) {
            const QString path = directory.filePath(ToQString(name));
            WriteUtf8TextFile(path.toStdString(), text);
            written << path;
        }
    } catch (...) {
        for (const QString& path : written)
            QFile::remove(path);
        if (isNew)
            QDir().rmdir(directory.path());
        throw;
    }
}

} // namespace JqIO::Gnss
