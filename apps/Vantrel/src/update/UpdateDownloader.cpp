#include "update/UpdateDownloader.h"

#include "files/AtomicFile.h"
#include "update/UpdateError.h"
#include "update/UpdaterSettings.h"

#include <QEventLoop>
#include <QFileInfo>
#include <QNetworkReply>
#include <QTimer>

namespace Vantrel {
namespace {

constexpr qint64 ChunkBytes = 256 * 1024;

/// Local files carry no status.
bool IsReplySuccessful(const QNetworkReply& reply)
{
    const QVariant status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute);
    return reply.error() == QNetworkReply::NoError &&
           (!status.isValid() || status.toInt() / 100 == 2);
}

QNetworkRequest RequestFor(const QUrl& url)
{
    QNetworkRequest request(url);
    request.setHeader(QNetworkRequest::UserAgentHeader, "Vantrel/" + UpdaterVersion());
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute,
                         QNetworkRequest::UserVerifiedRedirectPolicy);
    return request;
}

} // namespace

UpdateDownloader::UpdateDownloader(bool allowUnsigned, DownloadTimeouts timeouts)
    : m_allowUnsigned(allowUnsigned), m_timeouts(timeouts)
{
}

void UpdateDownloader::transfer(const QUrl& url, Deadline deadline,
                                const std::function<void(const QByteArray&)>& consume)
{
    const std::unique_ptr<QNetworkReply> reply(m_network.get(RequestFor(url)));
    reply->setReadBufferSize(16 * ChunkBytes);
    QEventLoop loop;
    QTimer timer;
    QString failure;
    const auto stop = [&](const QString& reason) {
        failure = reason;
        loop.quit();
    };
    QObject::connect(reply.get(), &QNetworkReply::readyRead, &loop, &QEventLoop::quit);
    QObject::connect(reply.get(), &QNetworkReply::finished, &loop, &QEventLoop::quit);
    QObject::connect(&timer, &QTimer::timeout, &loop, [&] { stop("服务器响应超时"); });
    QObject::connect(reply.get(), &QNetworkReply::redirected, &loop,
                     [&, from = url](const QUrl& to) mutable {
                         const bool isLessSafe = from.scheme() == "https" && to.scheme() != "https";
                         if (isLessSafe || !IsAllowedUpdateUrl(to, m_allowUnsigned))
                             return stop(QString("不允许重定向到 %1").arg(to.toDisplayString()));
                         from = to;
                         emit reply->redirectAllowed();
                     });
    // A slow or silent server must not keep the user waiting for his own cancel.
    QTimer pulse;
    QObject::connect(&pulse, &QTimer::timeout, &loop, &QEventLoop::quit);
    pulse.start(100);
    timer.start(deadline == Deadline::WholeTransfer ? m_timeouts.document : m_timeouts.stall);

    // Chunks are consumed here, outside any slot, so that `consume` may throw and process events.
    while (failure.isEmpty() && (reply->bytesAvailable() > 0 || !reply->isFinished())) {
        const QByteArray chunk = reply->isOpen() ? reply->read(ChunkBytes) : QByteArray();
        if (chunk.isEmpty()) {
            if (reply->isFinished())
                break;
            loop.exec();
            consume({});
        } else if (IsReplySuccessful(*reply)) { // an error page is not the file
            if (deadline == Deadline::EachChunk)
                timer.start();
            consume(chunk);
        }
    }
    if (failure.isEmpty() && !IsReplySuccessful(*reply))
        failure = reply->errorString();
    if (!failure.isEmpty())
        throw UpdateError(QString("下载失败：%1").arg(failure));
}

QByteArray UpdateDownloader::httpGetLimited(const QUrl& url, qint64 limitBytes)
{
    QByteArray body;
    transfer(url, Deadline::WholeTransfer, [&](const QByteArray& chunk) {
        body += chunk;
        if (body.size() > limitBytes)
            throw UpdateError("更新响应超过允许大小");
    });
    return body;
}

void UpdateDownloader::downloadToFile(const QUrl& url, const QString& target, qint64 expectedSize,
                                      const std::function<void(qint64)>& received)
{
    if (!JqIO::EnsureParentDirectory(target))
        throw UpdateError(
            QString("无法创建更新下载目录：%1").arg(QFileInfo(target).absolutePath()));
    JqIO::AtomicFile file(target);
    if (!file.isOpen())
        throw UpdateError(QString("无法写入更新文件：%1").arg(target));

    qint64 count = 0;
    const auto wrongSize = [&] {
        return UpdateError(
            QString("更新文件大小不一致：应为 %1，实际为 %2").arg(expectedSize).arg(count));
    };
    transfer(url, Deadline::EachChunk, [&](const QByteArray& chunk) {
        count += chunk.size();
        if (count > expectedSize)
            throw wrongSize();
        if (file.write(chunk) != chunk.size())
            throw UpdateError(QString("写入更新文件失败：%1").arg(target));
        received(count);
    });
    if (count != expectedSize)
        throw wrongSize();
    if (!file.Commit())
        throw UpdateError(QString("保存更新文件失败：%1").arg(target));
}

void UpdateDownloader::DownloadPlanFiles(const UpdateManifest& manifest, const UpdatePlan& plan,
                                         const QString& stagingRoot, IUpdaterUi& ui)
{
    const auto progress = ui.showProgress("正在下载变化文件…", "取消");
    const auto show = [&](qint64 bytes) {
        progress->setLabel(QString("正在下载变化文件：%1 / %2")
                               .arg(FormatByteSize(bytes), FormatByteSize(plan.downloadBytes)));
        progress->setPermille(
            plan.downloadBytes > 0 ? static_cast<int>(bytes * 1000 / plan.downloadBytes) : 1000);
        progress->processEvents();
        if (progress->wasCanceled())
            throw UpdateError("用户取消了更新下载");
    };

    QMap<QString, UpdateFile> contents;
    for (const UpdateFile& file : plan.changedFiles)
        contents.insert(file.sha256, file);
    QList<UpdateFile> missing;
    qint64 done = 0;
    for (const UpdateFile& file : contents) {
        if (HoldsContentOf(StagedFilePath(stagingRoot, file.sha256), file, progress->keepAlive()))
            done += file.size;
        else
            missing.append(file);
    }
    show(done);

    for (const UpdateFile& file : missing) {
        const QString staged = StagedFilePath(stagingRoot, file.sha256);
        downloadToFile(QUrl(manifest.fileBaseUrl).resolved(QUrl(file.sha256 + ".bin")), staged,
                       file.size, [&](qint64 bytes) { show(done + bytes); });
        if (!HoldsContentOf(staged, file, progress->keepAlive())) {
            QFile::remove(staged);
            throw UpdateError(QString("下载文件 SHA-256 校验失败：%1").arg(file.key()));
        }
        done += file.size;
    }
}

} // namespace Vantrel
