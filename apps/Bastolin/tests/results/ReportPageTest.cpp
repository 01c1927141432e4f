#include "OpenedOnDesktop.h"
#include "ResultsFixture.h"
#include "results/GnssReportPage.h"
#include "results/ReportBrowser.h"

#include <QDir>
#include <QLabel>

#include <thread>

using namespace DuVazuVa;
using namespace testing;

namespace {

struct ListingBrowser : ReportBrowser {
    void load(const QUrl& url) override { urls << url; }
    void runScript(const QString&) override {}

    QList<QUrl> urls;
};

class ReportPage : public JqTest::ResultsFixture {
protected:
    ListingBrowser& addBrowser()
    {
        auto* browser = new ListingBrowser;
        find<GnssReportView>("gnssReport").setBrowser(browser);
        return *browser;
    }

    void waitForReport()
    {
        auto& view = find<GnssReportView>("gnssReport");
        ASSERT_TRUE(JqTest::waitUntil([&] { return !view.isWriting(); }));
    }

    void showReport()
    {
        show(GnssPageId::Report);
        waitForReport();
    }

    /// Empty while the report itself is to be seen.
    std::string status()
    {
        const auto& label = find<QLabel>("gnssReportStatus");
        return label.isVisible() ? label.text().toStdString() : "";
    }

    /// For a project in that folder, always the same text.
    template <class View>
    bool writes(View&& view, const QString& name)
    {
        view.writeReport([](const auto&) { return "same"; }, folder.path(name + "/net.vezevo"));
        return JqTest::waitUntil([&] { return !view.isWriting(); }) && view.hasReportFile();
    }

    static std::string read(const QString& path)
    {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll().toStdString() : "";
    }

    JqTest::OpenedOnDesktop desktop;
};

TEST_F(ReportPage, LoadsOnlyWhenShownAndOnlyWhatHasChanged)
{
    auto& browser = addBrowser();
    open();
    adjust(AdjustmentMode::Free);
    EXPECT_THAT(browser.urls, IsEmpty());
    showReport();
    ASSERT_EQ(browser.urls.size(), 1);
    const QString file = browser.urls[0].toLocalFile();
    EXPECT_TRUE(file.startsWith(folder.path("reports/VeZevoReport-")));
    EXPECT_THAT(read(file), HasSubstr("mode0-results"));
    EXPECT_EQ(status(), "正在加载报告…");
    emit browser.loaded();
    EXPECT_EQ(status(), "");

    state.refresh();
    run("gnssFreeAdjustment"); // another result with the same numbers
    waitForReport();
    EXPECT_EQ(browser.urls.size(), 1);

    state.finishEdit(controller.SetBaselineUse("P4-P1", false)); // soon outdated by the next
    state.finishEdit(controller.SetBaselineUse("P1-P2", false));
    waitForReport();
    ASSERT_EQ(browser.urls.size(), 2);
    EXPECT_EQ(browser.urls[1].query(), "revision=2");
    EXPECT_THAT(read(file), HasSubstr("尚无有效平差成果"));

    QFileInfo(file).dir().removeRecursively();
    state.refresh();
    waitForReport();
    ASSERT_EQ(browser.urls.size(), 3);
    EXPECT_THAT(read(browser.urls[2].toLocalFile()), HasSubstr("模拟控制网"));
}

TEST_F(ReportPage, OffersTheDesktopsBrowserWhenItsOwnFails)
{
    open();
    showReport();
    EXPECT_EQ(status(), "报告浏览器不可用，可在浏览器中查看。");
    auto& browser = addBrowser();
    emit browser.loadFailed();
    EXPECT_EQ(status(), "报告加载失败，可在浏览器中查看。");
    emit browser.loaded();
    emit browser.stopped();
    EXPECT_EQ(status(), "报告浏览器已停止，可在浏览器中继续查看。");
    JqTest::press(window, "在浏览器中打开报告");
    ASSERT_EQ(desktop.paths.size(), 1);
    EXPECT_THAT(read(desktop.paths[0]), HasSubstr("模拟控制网"));
}

TEST_F(ReportPage, SaysWhyItCannotWriteAndTriesAgainOnReturn)
{
    auto& browser = addBrowser();
    open();
    ASSERT_TRUE(QFile(folder.path("reports")).open(QIODevice::WriteOnly));
    showReport();
    EXPECT_THAT(status(), StartsWith("无法创建报告目录：" + folder.utf8Path("reports") + "\n"));
    QFile::remove(folder.path("reports"));
    show(GnssPageId::Stations);
    showReport();
    EXPECT_EQ(browser.urls.size(), 1);
}

TEST_F(ReportPage, IsShownAlsoOfAProjectInAReadOnlyFolder)
{
    QDir().mkpath(folder.path("archive"));
    QFile::setPermissions(folder.path("archive"), QFile::ReadOwner | QFile::ExeOwner);
    EXPECT_TRUE(writes(GnssReportView(), "archive"));
}

TEST_F(ReportPage, IsTheLatestAlsoWhenTheOneBeforeWasWrittenInVain)
{
    const auto making = [](const char* html) { return [html](const auto&) { return html; }; };
    const QString project = folder.path("net.vezevo");
    GnssReportView view;
    const auto file = [&] {
        const QDir reports(folder.path("reports"));
        return read(reports.filePath(reports.entryList({"VeZevoReport-*"}).value(0)) +
                    "/平差报告.html");
    };
    const auto waitForFile = [&](const char* html) { // without the event loop
        for (int turn = 0; file() != html && turn < 6000; ++turn)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
    };
    view.writeReport(making("one"), project);
    ASSERT_TRUE(JqTest::waitUntil([&] { return !view.isWriting(); }));
    view.writeReport(making("another"), project);
    waitForFile("another");
    view.writeReport(making("one"), project);
    ASSERT_TRUE(JqTest::waitUntil([&] { return !view.isWriting(); }));
    EXPECT_EQ(file(), "one");
}

TEST_F(ReportPage, LeavesNoFolderBehind)
{
    const auto count = [this](const char* path) {
        return QDir(folder.path(path)).entryList(QDir::Dirs | QDir::NoDotAndDotDot).size();
    };
    {
        GnssReportView view;
        ASSERT_TRUE(writes(view, "a"));
        ASSERT_TRUE(writes(view, "b"));
        EXPECT_EQ(count("a/reports"), 0);
        EXPECT_EQ(count("b/reports"), 1);
    }
    EXPECT_EQ(count("b/reports"), 0);
}

TEST_F(ReportPage, ExportNeedsACurrentResultAndOpensTheFile)
{
    open(controlledNetwork().project);
    const QString path = folder.path("成果.html");
    EXPECT_EQ(controller.ExportReport(path.toStdString()), "没有当前有效的平差报告");
    adjust(AdjustmentMode::TwoDimensional);
    EXPECT_EQ(controller.ExportReport(folder.utf8Path("none/a.html")), "无法创建导出文件");
    answers.choose(path);
    run("gnssExportAdjustmentReport");
    EXPECT_THAT(read(path), AllOf(StartsWith("<!doctype html>"), HasSubstr("二维约束平差结果")));
    EXPECT_EQ(desktop.paths, QStringList{path});

    state.setEditSettler([] { return false; }); // the user goes on typing
    run("gnssExportAdjustmentReport");
    EXPECT_EQ(answers.choosers().size(), 1);
}

} // namespace
