#include "ResultsFixture.h"
#include "results/BaselineRows.h"

namespace {

using namespace DuVazuVa;
using namespace JqDomain::Gnss;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::UnorderedElementsAre;
namespace Column = BaselineColumn;

class BaselinePage : public JqTest::ResultsFixture {
protected:
    GnssDataTable& table()
    {
        show(GnssPageId::Baselines);
        return find("gnssBaselineTable");
    }

    static BaselineTask task(const std::string& id)
    {
        BaselineTask made;
        made.id = id;
        made.from = "P1";
        made.to = "P9";
        made.startUtc = "2024-05-01T20:00:00+08:00";
        made.endGps = 30 * 3600;
        return made;
    }
};

TEST_F(BaselinePage, ShowsTheVectorAndMarksTheComponentThatExceedsItsLimit)
{
    JqTest::SimulatedNetwork network;
    Baseline& wrong = network.AddBaseline("P4", "P5");
    wrong.delta[1] += 0.3;
    wrong.covariance = {25e-6, 0, 0, 36e-6, 0, 49e-6};
    const Baseline baseline = wrong;
    open(network.project);
    const QString id = "P4-P5#2";
    EXPECT_EQ(table().rowCount(), 17);
    EXPECT_NEAR(std::stod(cell(table(), id, Column::Delta + 1)), baseline.delta[1], 0.0006);
    EXPECT_EQ(cell(table(), id, Column::Sigma + 2), "7.000");
    EXPECT_EQ(cell(table(), id, Column::Duration), "00:50:00");
    EXPECT_EQ(cell(table(), id, Column::Residual + 1), "");

    run("gnssFreeAdjustment");
    EXPECT_LT(std::stod(cell(table(), id, Column::Residual + 1)), -200);
    EXPECT_TRUE(isAlert(table(), rowOf(table(), id), Column::Residual + 1));
    EXPECT_FALSE(isAlert(table(), rowOf(table(), id), Column::Residual));

    state.setResultMode(ResultView::Baselines, AdjustmentMode::Rigid);
    EXPECT_EQ(header(table(), Column::Residual), "ΔvX (mm)");
    EXPECT_EQ(cell(table(), id, Column::Residual + 1), "");
    EXPECT_FALSE(isAlert(table(), rowOf(table(), id), Column::Residual + 1));
}

TEST_F(BaselinePage, AnEditReachesTheRightRowOfASortedTable)
{
    open();
    table().sortByColumn(Column::Length, Qt::DescendingOrder);
    state.finishEdit(controller.SetBaselineUse("P1-P2", false));
    EXPECT_EQ(cell(table(), "P1-P2", Column::Enabled), "否");

    table().sortByColumn(Column::Enabled, Qt::AscendingOrder);
    ASSERT_EQ(controller.SetBaselineUse("P1-P2", true), "");
    state.finishEdit(controller.SetBaselineUse("P4-P8", false));
    EXPECT_EQ(table().cellText(0, Column::Id).toStdString(), "P4-P8");
    for (const Baseline& baseline : state.project().importedBaselines) {
        EXPECT_EQ(cell(table(), ToQString(baseline.id), Column::To), baseline.to);
        EXPECT_EQ(cell(table(), ToQString(baseline.id), Column::Enabled),
                  baseline.enabled ? "是" : "否");
    }
}

TEST_F(BaselinePage, ClicksSelectOneOrSeveralAndARefreshKeepsThem)
{
    open();
    click(table(), rowOf(table(), "P1-P2"), Column::From);
    click(table(), rowOf(table(), "P4-P5"), Column::From, Qt::ControlModifier);
    EXPECT_EQ(selection.key(), "P4-P5");
    state.finishEdit(controller.SetBaselineUse("P1-P2", false));
    EXPECT_THAT(selection.baselineIds(), UnorderedElementsAre("P1-P2", "P4-P5"));
    EXPECT_THAT(table().selectedTexts(0), UnorderedElementsAre("P1-P2", "P4-P5"));

    click(table(), rowOf(table(), "P4-P5"), Column::From, Qt::ControlModifier);
    EXPECT_EQ(selection.key(), "P1-P2");
    EXPECT_THAT(selection.baselineIds(), ElementsAre("P1-P2"));
}

TEST_F(BaselinePage, ATaskSaysWhyItHasNoResult)
{
    const struct {
        const char* state;
        std::string message;
        bool hasResult;
        std::string status;
    } cases[] = {
        {"未处理", "", false, "未解算"},
        {"失败", "", false, "处理失败：未返回原因"},
        {"失败", " 卫星\n不足 ", true, "重算失败：卫星 不足"},
        {"失败", std::string(24, 'a'), false, "处理失败：" + std::string(24, 'a')},
        {"失败", std::string(25, 'a'), false, "处理失败：" + std::string(24, 'a') + "…"},
        {"失败", "A.hcn：HCN 量高尚未确认", false, "处理失败：量高未确认"},
    };
    Project project;
    for (const auto& each : cases) {
        auto& added = project.tasks.emplace_back(task(std::to_string(project.tasks.size())));
        added.state = each.state;
        added.message = each.message;
        added.hasResult = each.hasResult;
    }
    showUnsaved(project);
    for (int row = 0; const auto& each : cases)
        EXPECT_EQ(table().cellText(row++, Column::Status).toStdString(), each.status);
    EXPECT_EQ(cell(table(), "0", Column::Start), "2024-05-01 12:00:00");
    EXPECT_EQ(cell(table(), "0", Column::Duration), "30:00:00");
    EXPECT_THAT(table().cell(4, Column::Status)->toolTip().toStdString(),
                HasSubstr(cases[4].message));
}

TEST_F(BaselinePage, FollowsARunAlsoWhileAnotherPageIsShown)
{
    Project project = JqTest::SimulatedNetwork().project;
    project.tasks = {task("P1-P2"), task("new")};
    project.tasks[0].result = project.importedBaselines[0];
    project.tasks[0].hasResult = project.tasks[0].current = true;
    project.importedBaselines.erase(project.importedBaselines.begin());
    showUnsaved(project);
    EXPECT_EQ(table().rowCount(), 17);
    EXPECT_NE(cell(table(), "P1-P2", Column::Distance), "");
    state.liveTasks() = {{"P1-P2", {}}, {"new", {}}};
    state.refresh();
    EXPECT_EQ(cell(table(), "new", Column::Status), "排队中");

    state.liveTasks()["new"] = {.state = "处理中", .percent = 37};
    emit state.liveTasksChanged({"new", "gone"}, false);
    EXPECT_EQ(cell(table(), "new", Column::Status), "处理中 37%");

    show(GnssPageId::Stations);
    BaselineProcessingResult solved;
    solved.success = true;
    solved.solution.delta = {3, 4, 12};
    state.liveTasks()["P1-P2"] = {"已完成", solved, {"合格", "", true, false}};
    emit state.liveTasksChanged({"P1-P2"}, true);
    EXPECT_EQ(cell(table(), "P1-P2", Column::Status), "合格");
    EXPECT_EQ(cell(table(), "P1-P2", Column::Length), "13.000");
    EXPECT_EQ(cell(table(), "P1-P2", Column::Distance), "");

    state.liveTasks().clear();
    state.refresh();
    EXPECT_EQ(cell(table(), "new", Column::Status), "未解算");
}

} // namespace
