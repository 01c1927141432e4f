// The report in the real embedded browser.
#include "GnssWindowFixture.h"
#include "results/WebEngineReportBrowser.h"

#include <QLabel>
#include <QWebEnginePage>
#include <QWebEngineView>

#include <csignal>

using namespace JqTest;
using namespace std::chrono_literals;

#ifdef __SANITIZE_ADDRESS__
/// The web engine deletes one of its own objects with the size of its base class. That check can
/// only be turned off for a whole program.
extern "C" __attribute__((no_sanitize_address)) const char* __asan_default_options()
{
    return "new_delete_type_mismatch=0";
}
#endif

namespace {

class ReportInBrowser : public GnssWindowFixture {
protected:
    ReportInBrowser() { DuVazuVa::InstallReportBrowser(context); }

    QWebEnginePage& page() { return *window.findChild<QWebEngineView*>()->page(); }

    QString evaluate(const QString& script)
    {
        const auto answer = std::make_shared<std::optional<QString>>();
        page().runJavaScript(script,
                             [answer](const QVariant& value) { *answer = value.toString(); });
        EXPECT_TRUE(waitUntil([&] { return answer->has_value(); })) << script.toStdString();
        return answer->value_or("");
    }

    bool becomes(const QString& script, const QString& value)
    {
        return waitUntil([&] { return evaluate(script) == value; });
    }

    bool waitForReport()
    {
        return waitUntil([this] { return !status.isVisible(); });
    }

    QLabel& status = find<QLabel>("gnssReportStatus");
};

TEST_F(ReportInBrowser, ShowsFollowsTheThemeStaysInTheFileAndRecovers)
{
    SimulatedNetwork network({.rows = 5, .columns = 6});
    network.project.name = "<b>甲&\"乙\"";
    ASSERT_TRUE(window.OpenProjectFile(write(network.project, "测区 #1?/net.vezevo")));
    waitForJob();
    adjust(AdjustmentMode::Free);
    const WId nativeWindow = window.winId();
    show(GnssPageId::Report);
    ASSERT_TRUE(waitForReport()) << status.text().toStdString();
    EXPECT_EQ(window.winId(), nativeWindow);
    EXPECT_EQ(evaluate("document.querySelector('main p').textContent"), "工程：<b>甲&\"乙\"");
    EXPECT_EQ(evaluate("document.querySelector('img').naturalWidth"), "920");
    const QString reports = folder.path("测区 #1?/reports");
    EXPECT_EQ(
        QDir(reports + '/' + QDir(reports).entryList(QDir::Dirs | QDir::NoDotAndDotDot).value(0))
            .entryList(QDir::Files | QDir::Hidden),
        QStringList("平差报告.html"));

    const QString background = "getComputedStyle(document.body).backgroundColor";
    trigger(window, "gnssDarkThemeAction");
    EXPECT_TRUE(becomes(background, "rgb(24, 24, 24)"));

    evaluate("[...document.links].find(a => a.text == '点位验后精度').click()");
    EXPECT_TRUE(
        becomes("scrollY > 1000 && document.querySelector('[aria-current]').text", "点位验后精度"));

    // Another file is refused, and that is no failure.
    QFile other(folder.path("other.html"));
    ASSERT_TRUE(other.open(QIODevice::WriteOnly) && other.write("<p>other") > 0 && other.flush());
    evaluate("location.href = '" + QUrl::fromLocalFile(other.fileName()).toString() + "'");
    EXPECT_FALSE(
        waitUntil([&] { return evaluate("document.title") == "" || status.isVisible(); }, 1s));

    ASSERT_GT(page().renderProcessPid(), 0);
    kill(pid_t(page().renderProcessPid()), SIGKILL);
    EXPECT_TRUE(waitUntil([this] { return status.isVisible(); }));
    EXPECT_EQ(status.text(), "报告浏览器已停止，可在浏览器中继续查看。");

    // The first of the two new reports is replaced while it loads.
    state.finishEdit(controller.SetBaselineUse("P1-P2", false));
    ASSERT_TRUE(waitUntil([this] { return status.text() == "正在加载报告…"; }));
    adjust(AdjustmentMode::Free);
    ASSERT_TRUE(waitForReport()) << status.text().toStdString();
    EXPECT_EQ(evaluate("location.search"), "?revision=3");
    EXPECT_TRUE(becomes(background, "rgb(24, 24, 24)"));
}

} // namespace
