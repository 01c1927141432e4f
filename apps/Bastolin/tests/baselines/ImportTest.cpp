#include "BaselineFixture.h"
#include "WindowEvents.h"
#include "baselines/GnssImportController.h"
#include "baselines/GnssImportOptionsDialog.h"
#include "baselines/GnssImportProgressDialog.h"
#include "baselines/GnssRtcmDateDialog.h"

#include <QLabel>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <gmock/gmock.h>

using namespace DuVazuVa;
using namespace JqDomain::Gnss;
using namespace JqTest;
using testing::HasSubstr;

namespace {

class Import : public BaselineFixture {
protected:
    /// Starts an import that asks for a date, renames the first station and ends with `error`.
    void start(const std::string& error = {}, const std::vector<std::string>& leftOut = {})
    {
        auto& imports = part<GnssImportController>();
        imports.setImporter([=, this](Project& project, const auto& paths, const auto&, const auto&,
                                      const auto&, const auto& askDate, const auto&,
                                      std::vector<std::string>* files) -> std::string {
            *files = leftOut;
            answeredDate = askDate(paths[0], "没有日期");
            project.files[0].receiver = "imported";
            if (error == "throw")
                throw std::runtime_error("内存不足");
            return error;
        });
        imports.importObservationPaths({"/field/base.rtcm3"}, "自动");
    }

    QInputDialog& question()
    {
        const auto asked = [this] { return window.findChild<QInputDialog*>("gnssRtcmImportDate"); };
        Require(waitUntil([&] { return asked() && asked()->isVisible(); }), "no question");
        return *asked();
    }

    bool wasTakenOver() { return state.project().files[0].receiver == "imported"; }

    std::atomic<double> answeredDate = -1;
};

TEST_F(Import, AsksForTheDateUntilItIsOneAndThenTakesTheSavedCopy)
{
    openFiles();
    start();
    QInputDialog& dialog = question();
    EXPECT_EQ(dialog.textValue(), "2024-05-01");
    for (const char* refused : {"2024-5-6", "1980-01-05", "2024-02-30"}) {
        dialog.setTextValue(refused);
        press(dialog, "继续导入");
        EXPECT_TRUE(dialog.isVisible()) << refused;
    }
    dialog.setTextValue(" 2024-05-06 ");
    press(dialog, "继续导入");
    waitForJob();

    EXPECT_EQ(answeredDate, 1714996800 + 18);
    EXPECT_TRUE(wasTakenOver());
    EXPECT_THAT(log(), HasSubstr("共 3 条基线任务"));
    EXPECT_EQ(find("gnssObservationTable").selectedTexts(1), QStringList{"C"});
    EXPECT_EQ(savedProject().files[0].receiver, "imported");
}

TEST_F(Import, IsKeptWhenAnotherWindowHasSaved)
{
    openFiles();
    start();
    ASSERT_EQ(JqIO::Gnss::WriteProject(disk->project.projectFilePath, savedProject()), "");
    press(question(), "继续导入");
    waitForJob();
    EXPECT_THAT(
        answers.lastBox().text.toStdString(),
        testing::StartsWith("观测数据已导入本窗口，但尚未存入工程：工程已被另一个窗口保存"));
    EXPECT_TRUE(wasTakenOver() && state.isModified());
}

TEST_F(Import, EveryOtherEndingLeavesTheProjectAsItWas)
{
    const auto progress = [this] {
        return window.findChild<QDialog*>("gnssObservationImportProgress");
    };
    const struct {
        const char* error;
        std::function<void()> act;
        const char* lastLine;
    } cases[] = {
        {"", [&] { press(question(), "取消导入"); }, "观测导入已取消"},
        {"", [&] { question(), pressKey(*progress(), Qt::Key_Escape); }, "观测导入已取消"},
        {"", [&] { context.jobs.cancelAndWait(); }, "观测导入已取消"},
        {"文件已损坏", [&] { press(question(), "继续导入"); }, "文件已损坏"},
        {"throw", [&] { press(question(), "继续导入"); }, "内存不足"},
        {"",
         [&] {
             EXPECT_EQ(controller.SetTaskProcessingEnabled(task(0).id, false), "");
             press(question(), "继续导入");
         },
         "工程版本已变化，未接收导入数据"},
    };
    openFiles();
    for (const auto& each : cases) {
        start(each.error);
        each.act();
        waitForJob();
        QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        EXPECT_THAT(log(), testing::EndsWith(each.lastLine));
        EXPECT_FALSE(wasTakenOver() || progress() || QApplication::activeModalWidget());
        EXPECT_TRUE(context.statusBar.isVisible());
    }
}

TEST_F(Import, FilesThatWereLeftOutAreListedAtTheEnd)
{
    openFiles();
    for (const char* error : {"所选文件均无法导入", ""}) {
        start(error, {"a.gns：文件头无效", "b.24o.gz：文件已压缩"});
        press(question(), "继续导入");
        answers.inDialog([&](QDialog& dialog) {
            EXPECT_TRUE(
                showsText(dialog, *error ? error : "导入完成，2 个文件未导入，0 条导入提示。"));
            EXPECT_EQ(dialog.findChild<QPlainTextEdit*>()->toPlainText(),
                      "未导入：\na.gns：文件头无效\nb.24o.gz：文件已压缩");
        });
        waitForJob();
        EXPECT_EQ(wasTakenOver(), !*error);
        EXPECT_THAT(log(), HasSubstr("b.24o.gz：文件已压缩"));
    }
}

TEST_F(Import, OnlyNotesThatAskForActionAreListedAndMissingAntennaHeightsFirst)
{
    openFiles();
    std::promise<void> begun;
    part<GnssImportController>().setImporter([&](Project& project, auto&&...) -> std::string {
        begun.get_future().wait();
        ObservationFile raw = project.files[0];
        raw.id = "raw";
        raw.name = "raw.gns";
        raw.version = "GNS 3";
        raw.hasAntennaDelta = false;
        raw.importWarnings = {"暂不支持的信号未导入：B2b", "文件末尾被截断，可能未完整复制"};
        project.files.push_back(raw);
        return {};
    });
    part<GnssImportController>().importObservationPaths({"/field/raw.gns"}, "自动");
    QApplication::processEvents(); // shows the progress
    answers.inDialog([&](QDialog& dialog) {
        EXPECT_EQ(dialog.findChild<QPlainTextEdit*>()->toPlainText(),
                  "已导入，请留意：\n"
                  "量高尚未换算为天线高，解算之前请在属性里选择天线和“量至”：raw.gns\n"
                  "raw.gns：文件末尾被截断，可能未完整复制");
    });
    begun.set_value();
    waitForJob();
}

TEST_F(Import, AFolderScanTakesTheTickedSuffixesInAnyCase)
{
    for (const char* name : {"A001.24o", "a001.O24", "x.24g", "day/B.Obs", "day/b.obs", "c.hcn",
                             "S.24d.Z", "S.24n.gz"})
        folder.write(QString("raw/") + name, "x");
    GnssImportOptionsDialog dialog(&window);
    press(dialog, "全不选");
    press(dialog, "添加文件夹…");
    EXPECT_EQ(answers.lastBox().title, "选择后缀");

    press(dialog, ".obs（RINEX观测数据）");
    press(dialog, "标准Rinex格式（.o / .年号o / .o年号）");
    answers.choose(folder.path("raw")).choose(folder.path("raw/A001.24o"));
    press(dialog, "添加文件夹…");
    press(dialog, "添加文件…");
    EXPECT_THAT(
        QStringList(dialog.paths()).replaceInStrings(folder.path("raw") + '/', ""),
        testing::UnorderedElementsAre("A001.24o", "a001.O24", "day/B.Obs", "day/b.obs", "S.24d.Z"));

    dialog.findChild<QListWidget*>()->selectAll();
    press(dialog, "移除选中");
    EXPECT_FALSE(button(dialog, "导入")->isEnabled());
    dropFiles(*dialog.findChild<QListWidget*>()->viewport(),
              {folder.path("raw/day"), folder.path("raw/c.hcn")});
    EXPECT_THAT(QStringList(dialog.paths()).replaceInStrings(folder.path("raw") + '/', ""),
                testing::UnorderedElementsAre("c.hcn", "day/B.Obs", "day/b.obs"));

    ASSERT_TRUE(dialog.saveSuffixChoices());
    GnssImportOptionsDialog next(&window);
    EXPECT_FALSE(button(next, ".hcn（华测数据）")->isChecked());
    press(next, "全选");
    EXPECT_TRUE(next.saveSuffixChoices());
}

TEST_F(Import, AFolderScanTakesTheCopyWithTheKnownPositionForItsOriginal)
{
    const QByteArray position = QByteArray("1 2 3").leftJustified(60) + "APPROX POSITION XYZ\n";
    for (const auto& [name, content] :
         {std::pair<const char*, QByteArray>{"base/K01.24o", "first day"},
          {"base/K02.24o", "first day"},
          {"base/modifyRinex/K01.24o", position + "first day"},
          {"base/next/K01.24o", "second day"}})
        folder.write(QString("raw/") + name, content);
    GnssImportOptionsDialog dialog(&window);
    answers.choose(folder.path("raw"));
    press(dialog, "添加文件夹…");
    EXPECT_THAT(QStringList(dialog.paths()).replaceInStrings(folder.path("raw") + '/', ""),
                testing::UnorderedElementsAre("base/modifyRinex/K01.24o", "base/K02.24o",
                                              "base/next/K01.24o"));
}

TEST_F(Import, ResultFilesAreReadAtOnceOrRefused)
{
    open({});
    answers.choose(folder.write("bad.csv", "nonsense"));
    run("gnssImportBaselines");
    EXPECT_EQ(answers.lastBox().title, "GNSS数据处理");

    answers.choose(folder.write("known.csv", "K1,30,114,50\nK2,30.1,114,60\n"));
    run("gnssImportControlPoints");
    EXPECT_EQ(state.project().controls.size(), 2u);
    EXPECT_EQ(selection.key(), "K1");
}

TEST_F(Import, WhatItSaysOfAListStaysUntilTheNext)
{
    open({});
    const auto import = [&](const char* rows) {
        answers.choose(folder.write("known.csv", rows));
        run("gnssImportControlPoints");
        state.refresh();
    };
    import("点名,大地高,纬度(度分秒),经度(度分秒)\nK1,50,30.1540,114.2030\n");
    EXPECT_TRUE(showsText(window, "是按十进制度读取的") && showsText(window, "高＝第 2 列"));
    import("K2,30.1,114,60\n");
    EXPECT_FALSE(showsText(window, "十进制度读取") || showsText(window, "高＝第 2 列"));
}

TEST_F(Import, KnownControlPointsTakeOtherCoordinatesOnlyWhenTheUserSaysSo)
{
    open({});
    const auto import = [&](const char* rows) {
        answers.choose(folder.write("known.csv", rows));
        run("gnssImportControlPoints");
        return state.project().controls.at(0).geodeticInput[2];
    };
    import("K1,30,114,50\nK2,30.1,114,60\n");
    EXPECT_NEAR(import("K1,30,114,50\nK2,30.1,114,60\n"), 50, 1e-6);
    EXPECT_TRUE(answers.boxes().isEmpty()) << "nothing changes";

    answers.answer("取消");
    EXPECT_NEAR(import("K1,30,114,51\nK3,30.2,114,60\n"), 50, 1e-6);
    EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr("控制点 K1（相差 1.000 m），"));
    EXPECT_EQ(state.project().controls.size(), 2u);
    answers.answer("用文件中的值替换");
    EXPECT_NEAR(import("K1,30,114,51\nK3,30.2,114,60\n"), 51, 1e-6);
    EXPECT_EQ(state.project().controls.size(), 3u);

    state.setEditSettler([] { return false; }); // the user goes on typing
    run("gnssImportControlPoints");
    EXPECT_EQ(answers.choosers().size(), 4);
}

TEST_F(Import, BaselinesSolvedAnewReplaceTheirVectorsOnlyWhenTheUserSaysSo)
{
    open({});
    const auto import = [&](const char* vectorOfAB) {
        const QByteArray text = QByteArray("CosaGPS for TGO\nA B ") + vectorOfAB +
                                " 0 0 1 1 1 0 0 0\nB C 0 100 0 1 1 1 0 0 0\n";
        answers.choose(folder.write("cosa.txt", text));
        run("gnssImportBaselines");
        return state.project().importedBaselines.at(0).delta[0];
    };
    import("100");
    answers.answer("取消");
    EXPECT_EQ(import("100.1"), 100);
    EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr("基线 A-B 已在工程中"));
    answers.answer("替换向量");
    EXPECT_EQ(import("100.1"), 100.1);
    EXPECT_EQ(state.project().importedBaselines.size(), 2u);
}

TEST(ImportProgress, FollowsFiveFilesAndNeverMovesBack)
{
    GnssImportProgressDialog dialog(nullptr, 8);
    const auto names = [&] {
        QString shown;
        for (const QLabel* label : dialog.findChildren<QLabel*>("gnssImportFileName"))
            shown += label->text();
        return shown;
    };
    for (const char file : std::string("abcdef"))
        dialog.report({std::string("/raw/") + file, "读取", 70});
    EXPECT_EQ(names(), "abcde");
    dialog.report({"/raw/b"});
    dialog.report({.text = "导入", .percent = 30, .finishedFiles = 1});
    dialog.report({"/raw/g"});
    dialog.report({.text = "导入", .percent = 20, .finishedFiles = 2});
    dialog.report({"/raw/f", "读取"});
    EXPECT_EQ(names(), "afcde");
    EXPECT_TRUE(showsText(dialog, "正在处理观测文件"));
    EXPECT_EQ(dialog.findChildren<QProgressBar*>("gnssImportFileProgress")[1]->maximum(), 0);
    EXPECT_EQ(dialog.findChild<QProgressBar*>("gnssImportTotal")->value(), 30);

    dialog.showCanceling();
    dialog.report({.text = "导入", .percent = 50, .finishedFiles = 3});
    EXPECT_TRUE(showsText(dialog, "已完成 2/8"));
}

} // namespace
