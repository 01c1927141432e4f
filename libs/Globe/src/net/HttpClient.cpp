#include "net/HttpClient.h"

#include <QCoreApplication>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QPointer>
#include <QThread>
#include <QTimer>

#include <future>
#include <mutex>

namespace Globe {

namespace {

/// One request. But for the promise's future, only the network thread touches it.
struct Transfer {
    HttpRequest request;
    HttpSettings settings;
    QPointer<QNetworkReply> reply;
    QString abortReason;
    std::promise<HttpResponse> answer;

    void abort(const QString& reason)
    {
        abortReason = reason;
        if (reply)
            reply->abort();
    }
};

/// Started with the first request, and ended with the application object.
class NetworkThread {
public:
    static NetworkThread& instance()
    {
        // Never destroyed: an abandoned loader may outlive the static objects.
        static auto* const network = new NetworkThread;
        return *network;
    }

    void setSettings(const HttpSettings& settings)
    {
        const std::lock_guard lock(m_mutex);
        m_settings = settings;
    }

    HttpSettings settings()
    {
        const std::lock_guard lock(m_mutex);
        return m_settings;
    }

    /// False once the thread has ended.
    bool post(std::function<void()> work)
    {
        const std::lock_guard lock(m_mutex);
        if (m_ended)
            return false;
        if (!m_thread)
            start();
        QMetaObject::invokeMethod(m_context, std::move(work));
        return true;
    }

    /// On the network thread only.
    QNetworkAccessManager& managerOf(const QByteArray& line)
    {
        QNetworkAccessManager*& manager = m_managers[line];
        if (!manager)
            manager = new QNetworkAccessManager(m_context);
        return *manager;
    }

    bool hasEnded() const { return m_ended; }

private:
    void start()
    {
        m_thread = new QThread;
        m_context = new QObject;
        m_context->moveToThread(m_thread);
        m_thread->moveToThread(nullptr);
        QObject::connect(m_thread, &QThread::finished, m_context, &QObject::deleteLater,
                         Qt::DirectConnection);
        m_thread->start();
        qAddPostRoutine([] { instance().end(); });
    }

    void end()
    {
        const std::lock_guard lock(m_mutex);
        m_ended = true;
        m_thread->quit();
        m_thread->wait();
    }

    std::mutex m_mutex;
    HttpSettings m_settings;
    QThread* m_thread = nullptr;
    QObject* m_context = nullptr;
    QHash<QByteArray, QNetworkAccessManager*> m_managers;
    std::atomic<bool> m_ended = false;
};

QNetworkRequest NetworkRequest(const Transfer& transfer)
{
    QNetworkRequest request{QUrl(transfer.request.url)};
    // Qt opens six connections to a host; over HTTP/2 it would send any number of requests at once.
    request.setAttribute(QNetworkRequest::Http2AllowedAttribute, false);
    for (const auto& [name, value] : transfer.request.headers)
        if (!value.isEmpty())
            request.setRawHeader(name, value);
    if (!request.hasRawHeader("User-Agent") && !transfer.settings.userAgent.isEmpty())
        request.setRawHeader("User-Agent", transfer.settings.userAgent);
    return request;
}

HttpResponse ResponseOf(Transfer& transfer)
{
    QNetworkReply& reply = *transfer.reply;
    HttpResponse response;
    response.code = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    response.mimeType = reply.header(QNetworkRequest::ContentTypeHeader).toString();
    response.headers = reply.rawHeaderPairs();
    if (reply.bytesAvailable() > transfer.request.maximumBytes)
        transfer.abortReason = "Response too large";
    if (!transfer.abortReason.isEmpty()) {
        response.message = transfer.abortReason;
        return response;
    }
    response.body = reply.readAll();
    response.ok = reply.error() == QNetworkReply::NoError && response.code / 100 == 2;
    response.message = response.ok ? "OK" : reply.errorString();
    return response;
}

bool IsRefusal(int code)
{
    return code == 401 || code == 403 || code == 429;
}

void Send(QNetworkAccessManager& manager, const std::shared_ptr<Transfer>& transfer)
{
    QNetworkReply* reply = manager.get(NetworkRequest(*transfer));
    transfer->reply = reply;
    const auto limit = [&](std::chrono::milliseconds time, const char* reason) {
        auto* timer = new QTimer(reply);
        timer->setSingleShot(true);
        timer->setInterval(time);
        timer->callOnTimeout(reply, [transfer, reason] { transfer->abort(reason); });
        return timer;
    };
    limit(transfer->settings.timeout, "Request timed out")->start();
    // Waiting for one of the host's six connections doesn't count as connecting.
    QTimer* connecting = limit(transfer->settings.connectTimeout, "Connection timed out");
    QObject::connect(reply, &QNetworkReply::socketStartedConnecting, connecting,
                     qOverload<>(&QTimer::start));
    QObject::connect(reply, &QNetworkReply::requestSent, connecting, &QTimer::stop);
    if (const auto patience = transfer->request.patience) {
        QTimer* waiting = limit(*patience, "No answer yet");
        waiting->start();
        QObject::connect(reply, &QNetworkReply::metaDataChanged, waiting, &QTimer::stop);
    }

    QObject::connect(reply, &QNetworkReply::readyRead, reply, [transfer, reply] {
        if (reply->bytesAvailable() > transfer->request.maximumBytes)
            transfer->abort("Response too large");
    });
    const auto finish = [transfer, reply] {
        const HttpResponse response = ResponseOf(*transfer);
        if (const auto& refused = transfer->settings.refused; refused && IsRefusal(response.code))
            refused(reply->url().host(), response.code);
        transfer->answer.set_value(response);
        transfer->reply = nullptr;
        reply->deleteLater();
    };
    QObject::connect(reply, &QNetworkReply::finished, reply, finish, Qt::SingleShotConnection);
}

} // namespace

QByteArray HttpResponse::header(const char* name) const
{
    for (const auto& [key, value] : headers)
        if (key.compare(name, Qt::CaseInsensitive) == 0)
            return value;
    return {};
}

void HttpClient::configure(const HttpSettings& settings)
{
    NetworkThread::instance().setSettings(settings);
}

HttpResponse HttpClient::get(const HttpRequest& request, const std::function<bool()>& canceled)
{
    NetworkThread& network = NetworkThread::instance();
    const auto transfer = std::make_shared<Transfer>();
    transfer->request = request;
    transfer->settings = network.settings();
    std::future answer = transfer->answer.get_future();

    const auto isWanted = [&] { return !network.hasEnded() && !(canceled && canceled()); };
    if (isWanted() && network.post([&network, transfer] {
            Send(network.managerOf(transfer->request.line), transfer);
        })) {
        while (isWanted())
            if (answer.wait_for(std::chrono::milliseconds(20)) == std::future_status::ready)
                return answer.get();
        network.post([transfer] { transfer->abort("Canceled"); });
    }
    return {.message = "Canceled"};
}

} // namespace Globe
