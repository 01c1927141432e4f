#pragma once

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QTcpServer>
#include <QTcpSocket>
#include <QThread>

#include <cmath>
#include <functional>
#include <mutex>
#include <numbers>

namespace JqTest {

/// A web server on 127.0.0.1 with a thread of its own, so that a test may block on it. Whoever
/// includes this links Qt6::Network.
class TileServer {
public:
    struct Answer {
        QByteArray body;
        /// 0: it never answers.
        int code = 200;
        /// Each line with its "\r\n".
        QByteArray headers = {};
    };

    /// `answer` gets the path with its query, on the server's thread.
    explicit TileServer(std::function<Answer(const QString& path)> answer)
        : m_answer(std::move(answer)), m_server(new QTcpServer)
    {
        m_server->listen(QHostAddress::LocalHost);
        m_origin = QString("http://127.0.0.1:%1").arg(m_server->serverPort());
        QObject::connect(m_server, &QTcpServer::newConnection, m_server, [this] {
            while (QTcpSocket* socket = m_server->nextPendingConnection())
                QObject::connect(socket, &QTcpSocket::readyRead, socket,
                                 [this, socket] { serve(*socket); });
        });
        m_server->moveToThread(&m_thread);
        QObject::connect(&m_thread, &QThread::finished, m_server, &QObject::deleteLater);
        m_thread.start();
    }

    ~TileServer()
    {
        m_thread.quit();
        m_thread.wait();
    }

    QString url(const QString& path = {}) const { return m_origin + path; }

    QStringList paths() const
    {
        const std::lock_guard lock(m_mutex);
        return m_paths;
    }

    /// With all its headers.
    std::string lastRequest() const
    {
        const std::lock_guard lock(m_mutex);
        return m_lastRequest.toStdString();
    }

private:
    void serve(QTcpSocket& socket)
    {
        if (!socket.peek(8192).endsWith("\r\n\r\n"))
            return;
        const QByteArray request = socket.readAll();
        const QString path = request.split(' ').value(1);
        {
            const std::lock_guard lock(m_mutex);
            m_lastRequest = request;
            m_paths << path;
        }
        if (const auto [body, code, headers] = m_answer(path); code != 0)
            socket.write("HTTP/1.1 " + QByteArray::number(code) + " X\r\n" + headers +
                         "Content-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" + body);
    }

    std::function<Answer(const QString&)> m_answer;
    QTcpServer* m_server;
    QString m_origin;
    QThread m_thread;
    mutable std::mutex m_mutex;
    QStringList m_paths;
    QByteArray m_lastRequest;
};

inline QByteArray PngOf(const QImage& image)
{
    QBuffer buffer;
    image.save(&buffer, "PNG", 90);
    return buffer.data();
}

inline QByteArray PlainTile(const QColor& color)
{
    QImage image(16, 16, QImage::Format_ARGB32);
    image.fill(color);
    return PngOf(image);
}

/// A green web-mercator tile that shows its level, column and row, and a red dot at a longitude
/// (x) and latitude (y).
inline QByteArray MarkedTile(int level, int column, int row, QPointF mark)
{
    using std::numbers::pi;
    QImage image(256, 256, QImage::Format_RGB32);
    image.fill((column + row) % 2 ? QColor(90, 190, 90) : QColor(130, 210, 130));
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.drawText(image.rect(), Qt::AlignCenter,
                     QString("%1\n%2 / %3").arg(level).arg(column).arg(row));
    const QPointF inWorld((mark.x() + 180) / 360,
                          0.5 - std::log(std::tan(pi / 4 + mark.y() * pi / 360)) / (2 * pi));
    const QPointF dot = (inWorld * std::ldexp(1.0, level) - QPointF(column, row)) * 256;
    painter.setPen(Qt::NoPen);
    painter.setBrush(Qt::red);
    if (dot.manhattanLength() < 1000)
        painter.drawEllipse(dot, 6, 6);
    painter.end();
    return PngOf(image);
}

/// A TMS document for all of the world in web mercator; its tiles are at "<level>/<x>/<y>.<type>".
inline QByteArray MercatorTileMap(int lastLevel, const QString& type = "png")
{
    QString sets;
    for (int level = 0; level <= lastLevel; ++level)
        sets += QString("<TileSet href='%1' units-per-pixel='%2' order='%1'/>")
                    .arg(level)
                    .arg(std::ldexp(156543.0339, -level), 0, 'f', 8);
    return QString("<TileMap><SRS>EPSG:3857</SRS><TileFormat width='256' height='256' "
                   "extension='%1'/><TileSets profile='mercator'>%2</TileSets></TileMap>")
        .arg(type, sets)
        .toUtf8();
}

} // namespace JqTest
