#include "BaselineFixture.h"
#include "baselines/GnssBaselineProgressDialog.h"
#include "baselines/GnssBaselineRunController.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/store/ProcessingDirectory.h"

#include <QLabel>
#include <QProgressBar>
#include <gmock/gmock.h>

#include <thread>

using namespace DuVazuVa;
using namespace JqDomain::Gnss;
using namespace JqTest;
using JqAlgorithm::Gnss::NetworkBaselines;
using testing::HasSubstr;

namespace {

/// The worker fails or hangs on the tasks that are named, and solves the others.
class BaselineRun : public BaselineFixture {
protected:
    void useWorker(const std::string& failing, const std::string& hanging)
    {
        part<GnssBaselineRunController>().setTaskProcessor(
            [=, this](const Project& project, const std::vector<std::string>& ids,
                      const auto& canceled, const auto& progress, const auto& onResult) {
                auto result = resultOf(project, ids[0]);
                if (takesFolders) {
                    result.directory = JqIO::Gnss::AcquireProcessingDirectory(project, ids[0]);
                    result.directoryPath = *result.directory;
                }
                progress(40, "多频联合估计");
                while (ids[0] == hanging && !canceled())
                    std::this_thread::sleep_for(std::chrono::milliseconds(2));
                result.canceled = ids[0] == hanging;
                result.success = !result.canceled && ids[0] != failing;
                result.solution.ppkBaseWarning = baseWarning;
                onResult(result);
                return std::vector{result};
            });
    }

    std::string baseWarning;   // of every result
    bool takesFolders = false; // as the real worker does

    QDialog* progressDialog() { return window.findChild<QDialog*>("gnssBaselineProgress"); }

    void runUntilOnlyTheLastHangs()
    {
        useWorker({}, task(2).id);
        trigger(window, "gnssProcessAllBaselines");
        ASSERT_TRUE(waitUntil([&] {
            const auto& live = state.liveTasks();
            return live[taskId(0)].result && live[taskId(1)].result &&
                   live[taskId(2)].state == "处理中";
        }));
    }
};

TEST_F(BaselineRun, TakesTheResultsAndListsTheFailures)
{
    openFiles();
    useWorker(task(1).id, {});
    QString reasons;
    answers.inDialog(
        [&](QDialog& dialog) { reasons = dialog.findChild<QPlainTextEdit*>()->toPlainText(); });
    run("gnssProcessAllBaselines");

    EXPECT_EQ(reasons, "A → C\n计算未成功，未返回具体原因。请检查最近一次处理日志。");
    EXPECT_THAT(log(), HasSubstr("基线处理结束：成功 2，失败 1，取消 0"));
    EXPECT_EQ(NetworkBaselines(state.project()).size(), 2u);
    EXPECT_TRUE(state.liveTasks().isEmpty());
    EXPECT_FALSE(progressDialog());
    EXPECT_TRUE(context.statusBar.isVisible());
}

TEST_F(BaselineRun, ShowsOnceThatABaseIsMisplacedBeforeAnythingIsComputedFromIt)
{
    openFiles({StaticFile("A"), KinematicFile("R"), KinematicFile("S")});
    baseWarning = "相差约 222 m";
    useWorker({}, {});
    QStringList order;
    answers.inDialog(
        [&](QDialog& dialog) { order << dialog.findChild<QPlainTextEdit*>()->toPlainText(); });
    emit context.requests.processBaselines({.finished = [&](bool) { order << "photos"; }});
    waitForJob();
    EXPECT_EQ(order, QStringList({"相差约 222 m", "photos"}));
}

TEST_F(BaselineRun, EscapeCancelsAndKeepsWhatWasSolved)
{
    openFiles();
    runUntilOnlyTheLastHangs();
    pressKey(*progressDialog(), Qt::Key_Escape);
    progressDialog()->close();
    EXPECT_TRUE(progressDialog()->isVisible());
    waitForJob();

    EXPECT_EQ(QString::fromStdString(log()).count("正在取消基线处理"), 1);
    EXPECT_THAT(log(), HasSubstr("成功 2，失败 0，取消 1"));
    EXPECT_TRUE(task(0).current && task(1).current && !task(2).hasResult);
}

TEST_F(BaselineRun, ClosingTheWindowSavesWhatWasSolvedAndAsksNothing)
{
    openFiles();
    runUntilOnlyTheLastHangs();
    EXPECT_TRUE(window.close());
    EXPECT_EQ(NetworkBaselines(savedProject()).size(), 2u);
}

TEST_F(BaselineRun, KeepsItsResultsWhenAnotherWindowHasSaved)
{
    openFiles();
    useWorker({}, {});
    ASSERT_EQ(JqIO::Gnss::WriteProject(disk->project.projectFilePath, savedProject()), "");
    run("gnssProcessAllBaselines");
    EXPECT_THAT(
        answers.lastBox().text.toStdString(),
        testing::StartsWith("解算结果已保留在本窗口，但尚未存入工程：工程已被另一个窗口保存"));
    EXPECT_EQ(NetworkBaselines(state.project()).size(), 3u);
    EXPECT_TRUE(state.isModified());
}

TEST_F(BaselineRun, WhatWaitsForADiskWithRoomIsSavedBeforeItIsSolvedAgain)
{
    openFiles();
    takesFolders = true;
    useWorker({}, {});
    {
        const FullDisk full(2000);
        run("gnssProcessAllBaselines");
        EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr("但尚未存入工程"));
        run("gnssProcessAllBaselines");
        EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr("存入后才能重新处理"));
    }
    EXPECT_EQ(task(0).state, "已完成");
    run("gnssProcessAllBaselines");
    EXPECT_EQ(answers.boxes().size(), 2) << log();
    EXPECT_EQ(savedProject().tasks.at(0).state, "已完成");
}

TEST_F(BaselineRun, DropsTheResultsOfAProjectThatHasChanged)
{
    openFiles();
    useWorker({}, {});
    trigger(window, "gnssProcessAllBaselines");
    ASSERT_EQ(controller.SetTaskProcessingEnabled(task(0).id, false), "");
    waitForJob();
    EXPECT_EQ(answers.lastBox().text, "工程已变化，本次处理结果未能保存，请重新处理。");
    EXPECT_TRUE(NetworkBaselines(state.project()).empty());
}

TEST_F(BaselineRun, TellsWhoAskedForItWhetherAllIsSolvedAndNamesEachBaseOnce)
{
    openFiles({StaticFile("A"), KinematicFile("R"), KinematicFile("S")});
    std::vector<bool> told;
    useWorker(task(1).id, {});
    answers.inDialog([](QDialog&) {});
    for (const QStringList& ids : {QStringList{taskId(0)}, QStringList{taskId(0), taskId(1)}}) {
        emit context.requests.processBaselines(
            {.onlyTaskIds = ids, .finished = [&](bool allSolved) { told.push_back(allSolved); }});
        waitForJob();
    }
    EXPECT_EQ(told, (std::vector{true, false}));
    const QString lines = QString::fromStdString(log());
    EXPECT_EQ(lines.count("PPK 基站 A 将采用："), 2);
}

TEST_F(BaselineRun, AnAdjustmentNamesWhatItWouldLeaveOutAndHasItSolvedFirst)
{
    openFiles({StaticFile("A"), StaticFile("B"), StaticFile("C")}, true);
    run("gnssFreeAdjustment");
    EXPECT_TRUE(answers.boxes().isEmpty());
    const auto adjustedBaselines = [&] {
        return controller.HasCurrentResult(AdjustmentMode::Free)
                   ? controller.Result(AdjustmentMode::Free).baselines.size()
                   : 0;
    };

    ObservationFile corrected = state.project().files[2];
    corrected.antennaDelta[2] = 1.1;
    ASSERT_TRUE(state.finishEdit(controller.UpdateObservationFile(corrected, false)));
    answers.answer("取消");
    run("gnssFreeAdjustment");
    EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr("2 条基线不参与平差：待重算 2 条"));
    EXPECT_EQ(adjustedBaselines(), 0u);

    answers.answer("直接平差");
    run("gnssFreeAdjustment");
    EXPECT_EQ(adjustedBaselines(), 1u);
    EXPECT_THAT(log(), HasSubstr("自由网计算完成；2 条基线不参与平差：待重算 2 条"));

    useWorker(task(2).id, {});
    answers.inDialog([](QDialog&) {}).answer("先解算").answer("直接平差");
    run("gnssFreeAdjustment");
    EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr("1 条基线不参与平差：待重算 1 条"));
    EXPECT_EQ(adjustedBaselines(), 2u);

    useWorker({}, {});
    answers.answer("先解算");
    run("gnssFreeAdjustment");
    EXPECT_EQ(adjustedBaselines(), 3u);
}

TEST_F(BaselineRun, TheTableMenuWorksOnTheSelectionOrElseOnTheClickedRow)
{
    openFiles();
    useWorker({}, {});
    const auto menuOn = [&](const QString& id, const QString& entry) {
        return useMenu(entry, [&] { emit context.requests.showBaselineMenu(id, {200, 200}); });
    };
    EXPECT_EQ(menuOn({}, {}), (QStringList{"处理选中基线", "残差序列图", "删除选中基线"}));

    selection.selectBaselineRows({taskId(0), taskId(1)});
    menuOn(taskId(1), "处理选中基线");
    EXPECT_EQ(menuOn(taskId(1), {}), QStringList{"no menu"});
    waitForJob();
    EXPECT_TRUE(task(0).hasResult && task(1).hasResult && !task(2).hasResult);

    answers.answer("取消").answer("删除");
    menuOn(taskId(2), "删除选中基线");
    EXPECT_EQ(state.project().tasks.size(), 3u);
    menuOn(taskId(2), "删除选中基线");
    EXPECT_EQ(state.project().tasks.size(), 2u);
    EXPECT_THAT(log(), HasSubstr("已删除 1 条基线"));
    EXPECT_TRUE(selection.baselineIds().isEmpty());
}

TEST_F(BaselineRun, TheNetworkMenuChoosesTheCheckedMode)
{
    open();
    const QString imported = ToQString(state.project().importedBaselines[0].id);
    const auto disabled = useMenu("刚性约束", [&] {
        emit context.requests.showNetworkMenu(imported, {200, 200});
    });
    EXPECT_EQ(disabled, (QStringList{"残差序列图", "尚无当前有效成果，请计算"}));
    EXPECT_EQ(selection.key(), imported);
    EXPECT_EQ(int(state.resultMode(ResultView::Network)), 2);
}

TEST(BaselineProgress, AveragesAllTasksAndGivesAFreedRowToTheNextOne)
{
    QHash<QString, QString> titles;
    for (const char* id : {"a", "b", "c", "d", "e", "f"})
        titles[id] = id;
    GnssBaselineProgressDialog dialog(nullptr, titles);
    const auto* total = dialog.findChild<QProgressBar*>("gnssBaselineTotal");
    const auto bars = dialog.findChildren<QProgressBar*>("gnssWorkerProgress");

    dialog.report({"a", "b", "c", "d", "e"}, "处理中", 100, "读取");
    EXPECT_EQ(total->format(), "总进度 83%（完成 0/6）"); // 5 × 99 / 6 = 82.5
    dialog.report({"c"}, "处理中", -1, {});
    dialog.report({"b"}, "失败", 0, {});
    EXPECT_EQ(total->format(), "总进度 83%（完成 1/6）");
    EXPECT_EQ(bars[1]->format(), "失败");
    EXPECT_EQ(bars[2]->maximum(), 0);

    dialog.report({"f"}, "处理中", 10, {});
    EXPECT_TRUE(showsText(dialog, "线程 2：f"));
    EXPECT_EQ(bars[1]->text(), "10%");
}

TEST(BaselineProgress, NamesTheStageByTheFirstRuleThatFits)
{
    const std::pair<const char*, const char*> cases[] = {
        {"生成残差并保存", "生成残差"}, {"Lc 种子重算", "Lc 参照"}, {"Lc 解", "解算中"},
        {"参照重算", "重新解算"},       {"初始化", "准备数据"},
    };
    for (const auto& [phase, stage] : cases)
        EXPECT_EQ(ProcessingStageText(phase), stage) << phase;
}

} // namespace
