#include "UpdaterTestKit.h"
#include "update/LoopbackServer.h"
#include "update/UpdateDownloader.h"

#include <QTimer>

using namespace JqTest;
using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::StartsWith;

namespace Vantrel {
namespace {

/// Announces `length` bytes and sends `chunk` every 20 ms.
auto Trickle(qint64 length, const QByteArray& chunk)
{
    return [=](QTcpSocket* socket) {
        socket->write(LoopbackServer::header(length));
        auto* timer = new QTimer(socket);
        QObject::connect(timer, &QTimer::timeout, [=] { socket->write(chunk); });
        QObject::connect(socket, &QTcpSocket::disconnected, timer, &QTimer::stop);
        timer->start(20);
    };
}

auto RedirectTo(const QString& url)
{
    return [=](QTcpSocket* socket) {
        socket->write(LoopbackServer::header(5, "302 Found\r\nLocation: " + url.toUtf8()) +
                      "moved");
    };
}

class Download : public testing::Test {
protected:
    std::string fetchFile(const QString& path, qint64 size, DownloadTimeouts timeouts = {})
    {
        return FailureOf([&] {
            UpdateDownloader(true, timeouts)
                .downloadToFile(server.url(path), folder.path("file"), size, [](qint64) {});
        });
    }

    std::string fetchPlan(const QList<QByteArray>& contents)
    {
        UpdatePlan plan;
        for (const QByteArray& content : contents)
            plan.changedFiles.append({"Jq", content, content.size(), Sha256Hex(content)});
        return FailureOf([&] {
            downloader.DownloadPlanFiles({.fileBaseUrl = server.url("")}, plan, folder.path(), ui);
        });
    }

    static QString nameOf(const QByteArray& content) { return Sha256Hex(content) + ".bin"; }

    TempFolder folder;
    LoopbackServer server;
    RecordingUi ui;
    UpdateDownloader downloader{true};
};

TEST_F(Download, StopsAnEndlessAnswerAtTheLimit)
{
    server.files["exact"] = QByteArray(5'000'000, 'x');
    server.oddAnswers["endless"] = Trickle(qint64(1) << 40, QByteArray(100, 'x'));
    folder.write("file", "before");

    EXPECT_EQ(downloader.httpGetLimited(server.url("exact"), 5'000'000).size(), 5'000'000);
    EXPECT_EQ(FailureOf([&] { downloader.httpGetLimited(server.url("endless"), 150); }),
              "更新响应超过允许大小");
    EXPECT_THAT(fetchFile("endless", 150), StartsWith("更新文件大小不一致：应为 150，实际为 "));
    EXPECT_EQ(fetchFile("exact", 5'000'001), "更新文件大小不一致：应为 5000001，实际为 5000000");
    EXPECT_THAT(fetchFile("missing", 150), StartsWith("下载失败："));
    EXPECT_THAT(folder.files(), ElementsAre("file"));
    EXPECT_EQ(folder.read("file"), "before");
}

TEST_F(Download, ReadsLocalFiles)
{
    const QByteArray content(600'000, 'x');
    const auto url = QUrl::fromLocalFile(folder.write("source", content));
    EXPECT_TRUE(downloader.httpGetLimited(url, content.size()) == content);
    QFile::remove(url.toLocalFile());
    EXPECT_THAT(FailureOf([&] { downloader.httpGetLimited(url, 1); }), StartsWith("下载失败："));
}

TEST_F(Download, SlowFileGoesOnButSilenceAndSlowDocumentsEnd)
{
    // The file takes twice as long as a silence may. A busy machine can itself be silent for that
    // long, so it gets further tries, each at a larger scale.
    const auto arrives = [&](int size) {
        server.oddAnswers["slow"] = Trickle(size, "x");
        return fetchFile("slow", size, {.document = 1ms, .stall = size * 10ms}).empty();
    };
    EXPECT_TRUE(arrives(40) || arrives(400) || arrives(4000));

    server.oddAnswers["slow"] = Trickle(1'000'000, "x");
    server.oddAnswers["silent"] = Trickle(1, "");
    EXPECT_EQ(fetchFile("silent", 1, {.stall = 100ms}), "下载失败：服务器响应超时");
    UpdateDownloader impatient(true, {.document = 200ms});
    EXPECT_EQ(FailureOf([&] { impatient.httpGetLimited(server.url("slow"), 1'000'000); }),
              "下载失败：服务器响应超时");
}

TEST_F(Download, UnsignedRedirectsStayOnThisComputer)
{
    server.files["target"] = "content";
    server.oddAnswers["near"] = RedirectTo("/target");
    server.oddAnswers["far"] = RedirectTo("https://sample.invalid/target");
    EXPECT_EQ(downloader.httpGetLimited(server.url("near"), 7), "content");
    EXPECT_EQ(fetchFile("far", 7), "下载失败：不允许重定向到 https://sample.invalid/target");
}

TEST_F(Download, FetchesEachMissingContentOnce)
{
    server.files = {{nameOf("twin"), "twin"}, {nameOf("damaged"), "damaged"}, {nameOf(""), ""}};
    folder.write("files/" + nameOf("staged"), "staged");
    folder.write("files/" + nameOf("damaged"), "DAMAGED");

    EXPECT_EQ(fetchPlan({"twin", "staged", "damaged", "twin", ""}), "");
    EXPECT_EQ(server.requests, server.files.keys());
    EXPECT_EQ(folder.read("files/" + nameOf("damaged")), "damaged");
}

TEST_F(Download, CancelEndsASilentTransferAndKeepsWholeFiles)
{
    const auto [first, second] = std::minmax({nameOf("one"), nameOf("two")});
    server.files = {{first, first == nameOf("one") ? "one" : "two"}};
    server.oddAnswers[second] = Trickle(3, "");
    ui.onLabel = [&](const QString&) { ui.canceled = server.requests.contains(second); };
    EXPECT_EQ(fetchPlan({"one", "two"}), "用户取消了更新下载");
    EXPECT_EQ(folder.files().size(), 1);
}

} // namespace
} // namespace Vantrel
