#include "drone/LocalBatchFileTransferRepository.h"

#include "drone/FileTransfer.h"
#include "files/FilePaths.h"
#include "files/FolderListing.h"
#include "text/Utf8.h"

#include <QDir>
#include <QFileInfo>

namespace JqIO {
namespace {

using namespace JqDomain;
using namespace JqShared;
using Mode = BatchFileTransferMode;

/// How the names of this type end; empty for all files.
QString NameEnding(const std::string& fileType)
{
    QString type = ToQString(fileType).trimmed();
    type.remove(0, type.startsWith("*.") ? 2 : type.startsWith('.') ? 1 : 0);
    if (type.isEmpty() || type == "*")
        return {};
    return type.contains('.') ? type : '.' + type;
}

QStringList MatchingFiles(const QString& folder, const std::string& fileType)
{
    const QString ending = NameEnding(fileType);
    QStringList paths = ListFilesInTree(folder, Qt::CaseInsensitive, FileLinks::LeftOut);
    paths.removeIf([&](const QString& path) {
        return !QFileInfo(path).fileName().endsWith(ending, Qt::CaseInsensitive);
    });
    return paths;
}

QString TargetName(const QFileInfo& source, const BatchFileTransferRequest& request)
{
    if (request.mode != Mode::CopyWithNewSuffix)
        return source.fileName();
    QString suffix = ToQString(request.newSuffix).trimmed();
    if (suffix.isEmpty())
        suffix = ".rtcm3";
    return source.completeBaseName() + (suffix.startsWith('.') ? suffix : '.' + suffix);
}

const char* OutcomeText(Mode mode, bool succeeded)
{
    if (mode == Mode::Cut)
        return succeeded ? "剪切成功" : "剪切失败";
    if (!succeeded)
        return "拷贝失败";
    return mode == Mode::Copy ? "拷贝成功" : "复制并修改后缀名成功";
}

BatchFileTransferItem TransferFile(const QString& source, const QString& target, Mode mode,
                                   const TransferCallbacks& callbacks)
{
    const auto skipped = [&](const char* reason) {
        return BatchFileTransferItem{source.toStdString(), target.toStdString(), false, true,
                                     reason};
    };
    if (IsSameFile(source, target))
        return skipped("源文件与目标文件相同，未处理");
    if (IsPathTaken(target))
        return skipped("目标文件已存在，未覆盖");
    const auto transfer = mode == Mode::Cut ? MoveToNewFile : CopyToNewFile;
    const bool succeeded = !IsCanceled(callbacks.canceled) && transfer(source, target, callbacks);
    if (!succeeded && IsCanceled(callbacks.canceled))
        return skipped("已停止，未处理");
    return {source.toStdString(), target.toStdString(), succeeded, false,
            OutcomeText(mode, succeeded)};
}

} // namespace

BatchFileTransferResult
LocalBatchFileTransferRepository::TransferFiles(const BatchFileTransferRequest& request,
                                                const ProgressCallback& progress,
                                                const CancelCallback& canceled)
{
    const QString source = ToQString(request.sourceDirectory);
    const QString target = QDir::cleanPath(ToQString(request.targetDirectory));
    Require(QFileInfo(source).isDir(), "源文件夹不存在");
    Require(!target.isEmpty() && QDir().mkpath(target), "无法创建目标文件夹");
    Require(request.mode == Mode::CopyWithNewSuffix || !IsSameFile(source, target),
            "拷贝或剪切时，源文件夹与目标文件夹不能相同");
    const QStringList paths = MatchingFiles(source, request.fileType);
    Require(!paths.isEmpty(), "未找到符合文件类型的文件");

    BatchFileTransferResult result{.matchedCount = int(paths.size())};
    result.items.reserve(paths.size());
    qint64 totalBytes = 1, doneBytes = 0; // an empty file takes its moment too
    for (const QString& path : paths)
        totalBytes += QFileInfo(path).size() + 1;
    const auto reportBytes = [&](qint64 bytes) {
        ReportProgress(progress, int(100 * (doneBytes + bytes) / totalBytes));
    };
    for (const QString& path : paths) {
        reportBytes(0);
        const qint64 size = QFileInfo(path).size() + 1; // a move takes the file away
        qint64 copied = 0;
        const TransferCallbacks callbacks{canceled,
                                          [&](qint64 bytes) { reportBytes(copied += bytes); }};
        const QString targetPath =
            QDir(target).absoluteFilePath(TargetName(QFileInfo(path), request));
        const auto& item =
            result.items.emplace_back(TransferFile(path, targetPath, request.mode, callbacks));
        doneBytes += size;
        result.succeededCount += item.succeeded;
        result.skippedCount += item.skipped;
    }
    result.failedCount = result.matchedCount - result.succeededCount - result.skippedCount;
    result.message = QString("共匹配 %1 个文件，成功 %2 个，跳过 %3 个，失败 %4 个")
                         .arg(result.matchedCount)
                         .arg(result.succeededCount)
                         .arg(result.skippedCount)
                         .arg(result.failedCount)
                         .toStdString();
    result.success = result.failedCount == 0;
    return result;
}

} // namespace JqIO
