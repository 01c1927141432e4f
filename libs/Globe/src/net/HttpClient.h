#pragma once

#include <QByteArray>
#include <QList>
#include <QString>

#include <chrono>
#include <functional>
#include <optional>

namespace Globe {

using HttpHeaders = QList<std::pair<QByteArray, QByteArray>>;

struct HttpRequest {
    QString url;
    /// Those with an empty value aren't sent.
    HttpHeaders headers;
    /// A longer body is a failure.
    qsizetype maximumBytes = 16 << 20;
    /// For who can do without: by then the answer must have begun, waiting for a connection
    /// included.
    std::optional<std::chrono::milliseconds> patience;
    /// Requests of one line share six connections to a host. Those that hang hold up no other line.
    QByteArray line = {};
};

struct HttpResponse {
    /// The whole body has come, with a code of 200 to 299.
    bool ok = false;
    /// 0 when the server hasn't answered.
    int code = 0;
    /// May contain the address, and so a token.
    QString message;
    QString mimeType;
    HttpHeaders headers;
    QByteArray body;

    /// Empty when it wasn't sent. Upper and lower case are the same.
    QByteArray header(const char* name) const;
};

struct HttpSettings {
    /// For requests without such a header.
    QByteArray userAgent;
    std::chrono::milliseconds timeout = std::chrono::seconds(30);
    std::chrono::milliseconds connectTimeout = std::chrono::seconds(10);
    /// Hears on the network thread of every request that a server refuses, as without a valid key.
    std::function<void(const QString& host, int code)> refused = {};
};

/// Web requests for loader threads. They all run on one network thread, and need nothing from the
/// GUI thread. Any thread may call.
class HttpClient {
public:
    static void configure(const HttpSettings& settings);

    /// Blocks until the answer is there, or until some 20 ms after `canceled` turns true; the
    /// request is then aborted.
    static HttpResponse get(const HttpRequest& request, const std::function<bool()>& canceled = {});
};

} // namespace Globe
