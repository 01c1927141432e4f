#pragma once

#include "update/UpdatePlan.h"
#include "update/UpdaterUi.h"

#include <QNetworkAccessManager>

#include <chrono>

namespace Vantrel {

struct DownloadTimeouts {
    std::chrono::milliseconds document{30'000}; // for the whole transfer
    std::chrono::milliseconds stall{120'000};   // without any data of a file
};

/// The updater's network side. Calls block in nested event loops, share their connections and throw
/// UpdateError. A transfer stops as soon as it grows past its size, and a redirect is followed only
/// to where IsAllowedUpdateUrl() admits, never from HTTPS to HTTP.
class UpdateDownloader {
public:
    explicit UpdateDownloader(bool allowUnsigned, DownloadTimeouts timeouts = {});

    QByteArray httpGetLimited(const QUrl& url, qint64 limitBytes);

    /// A failure leaves `target` as it was. `received` gets the count so far.
    void downloadToFile(const QUrl& url, const QString& target, qint64 expectedSize,
                        const std::function<void(qint64)>& received);

    /// Stages and verifies each distinct content of the plan that is not staged yet. What is
    /// verified outlasts a cancel.
    void DownloadPlanFiles(const UpdateManifest& manifest, const UpdatePlan& plan,
                           const QString& stagingRoot, IUpdaterUi& ui);

private:
    enum class Deadline { WholeTransfer, EachChunk };
    /// While nothing comes, `consume` gets an empty chunk ten times a second.
    void transfer(const QUrl& url, Deadline deadline,
                  const std::function<void(const QByteArray&)>& consume);

    bool m_allowUnsigned;
    DownloadTimeouts m_timeouts;
    QNetworkAccessManager m_network;
};

} // namespace Vantrel
