#pragma once

#include "update/SampleRelease.h"

#include <QSslKey>
#include <QSslServer>
#include <QTcpSocket>

#include <functional>
#include <memory>

namespace JqTest {

/// Serves files on 127.0.0.1 while the test's event loop runs: by HTTP, or HTTPS with a
/// certificate.
class LoopbackServer {
public:
    FileTree files;
    QMap<QString, std::function<void(QTcpSocket*)>> oddAnswers; // path -> writes the whole answer
    QStringList requests;

    explicit LoopbackServer(const SampleSigner* identity = nullptr)
        : m_scheme(identity ? "https" : "http"),
          m_server(identity ? secureServer(*identity) : std::make_unique<QTcpServer>())
    {
        EXPECT_TRUE(m_server->listen(QHostAddress::LocalHost));
        QObject::connect(m_server.get(), &QTcpServer::pendingConnectionAvailable, [this] {
            QTcpSocket* socket = m_server->nextPendingConnection();
            QObject::connect(socket, &QTcpSocket::readyRead, [this, socket] { answer(socket); });
        });
    }

    QString url(const QString& path) const
    {
        return QString("%1://127.0.0.1:%2/").arg(m_scheme).arg(m_server->serverPort()) + path;
    }

    static QByteArray header(qint64 length, const QByteArray& status = "200 OK")
    {
        return "HTTP/1.1 " + status + "\r\nContent-Length: " + QByteArray::number(length) +
               "\r\n\r\n";
    }

private:
    static std::unique_ptr<QTcpServer> secureServer(const SampleSigner& identity)
    {
        auto configuration = QSslConfiguration::defaultConfiguration();
        configuration.setLocalCertificate(QSslCertificate(ReadBytes(identity.certificatePath())));
        configuration.setPrivateKey(QSslKey(ReadBytes(identity.keyPath()), QSsl::Ec));
        configuration.setPeerVerifyMode(QSslSocket::VerifyNone);
        auto server = std::make_unique<QSslServer>();
        server->setSslConfiguration(configuration);
        return server;
    }

    void answer(QTcpSocket* socket)
    {
        if (!socket->peek(4096).endsWith("\r\n\r\n"))
            return;
        const QString path = socket->readAll().split(' ').value(1).mid(1);
        requests << path;
        if (oddAnswers.contains(path))
            oddAnswers[path](socket);
        else if (files.contains(path))
            socket->write(header(files[path].size()) + files[path]);
        else
            socket->write(header(2000, "404 Not Found") + QByteArray(2000, '?'));
    }

    QString m_scheme;
    std::unique_ptr<QTcpServer> m_server;
};

} // namespace JqTest
