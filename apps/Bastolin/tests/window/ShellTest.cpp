#include "GnssWindowFixture.h"
#include "results/GnssResultSelector.h"
#include "window/GnssCommands.h"
#include "window/GnssIcons.h"

#include <QComboBox>
#include <QMenu>
#include <QScrollArea>
#include <QTabBar>

#include <thread>

using namespace DuVazuVa;
using namespace JqTest;
using JqShared::JobControl;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

class Shell : public GnssWindowFixture {
protected:
    bool enabled(const char* command) { return action(window, command)->isEnabled(); }

    QStringList enabledCommands()
    {
        QStringList texts;
        for (const auto& command : GnssCommands())
            if (enabled(command.name))
                texts << command.text;
        return texts;
    }
};

struct Answer {
    bool valid = false;
    std::string message;
};

Answer runUntilCanceled(const JobControl& control)
{
    while (!control.canceled())
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return {true, {}};
}

TEST_F(Shell, EveryCommandHasAPictureOfItsOwn)
{
    QList<QImage> seen;
    QImage blank(32, 32, QImage::Format_ARGB32_Premultiplied);
    blank.fill(0);
    for (const auto& command : GnssCommands()) {
        const QImage image = action(window, command.name)->icon().pixmap(32).toImage();
        EXPECT_FALSE(image.isNull() || image == blank || seen.contains(image)) << command.name;
        seen << image;
    }
    for (const auto& page : GnssPages())
        EXPECT_FALSE(GnssIcon(page.icon).isNull()) << page.icon;
}

TEST_F(Shell, CommandsFollowProjectAndResults)
{
    EXPECT_THAT(enabledCommands(), ElementsAre("新建工程", "打开工程", "示例与模板", "全网显示",
                                               "操作日志", "使用说明", "检查更新", "关于Jq"));
    open();
    EXPECT_TRUE(enabled("gnssFreeAdjustment"));
    EXPECT_FALSE(enabled("gnssProcessAllBaselines"));
    EXPECT_FALSE(enabled("gnssExportAdjustmentReport"));
    EXPECT_EQ(action(window, "gnssDroneViewPhotos")->toolTip(), "需要已计算的照片成果");

    adjust(AdjustmentMode::Free);
    EXPECT_TRUE(enabled("gnssExportAdjustmentReport"));
    EXPECT_TRUE(enabled("gnssExportStationCoordinates"));
    EXPECT_FALSE(enabled("gnssExportPpkPoints"));

    ASSERT_TRUE(state.finishEdit(controller.SetBaselineUse("P1-P2", false)));
    EXPECT_FALSE(enabled("gnssExportAdjustmentReport"));
    EXPECT_TRUE(showsText(window, "数据已修改，待重算"));
}

TEST_F(Shell, JobLocksTheWindowUntilItsCancelButtonEndsIt)
{
    open();
    bool sawCancel = false;
    ASSERT_TRUE(context.jobs.start({"第一个"}, runUntilCanceled, [&](const Answer&) {
        sawCancel = context.jobs.isCancelRequested() && !state.isBusy();
    }));
    EXPECT_FALSE(context.jobs.start({"第二个"}, runUntilCanceled, [](const Answer&) { FAIL(); }));
    EXPECT_THAT(log(), Not(HasSubstr("第二个")));
    EXPECT_THAT(enabledCommands(),
                ElementsAre("全网显示", "操作日志", "使用说明", "检查更新", "关于Jq"));
    EXPECT_FALSE(context.pages.propertyArea()->isEnabled());
    EXPECT_TRUE(showsText(window, "正在计算…"));

    press(window, "取消计算");
    waitForJob();
    EXPECT_TRUE(sawCancel);
    EXPECT_TRUE(enabled("gnssSaveProject"));
    EXPECT_FALSE(find<QWidget>("gnssStatusCancel").isVisible());
}

TEST_F(Shell, JobThatThrowsFailsAndItsCompletionMayStartTheNext)
{
    Answer failed{true, {}};
    context.jobs.start(
        {}, [](const JobControl&) -> Answer { throw std::runtime_error("坏了"); },
        [&](const Answer& answer) {
            failed = answer;
            context.jobs.start({}, runUntilCanceled, [](const Answer&) {});
        });
    ASSERT_TRUE(waitUntil([&] { return !failed.valid; }));
    EXPECT_EQ(failed.message, "坏了");
    EXPECT_TRUE(state.isBusy());
    EXPECT_TRUE(find<QWidget>("gnssStatusCancel").isVisible());
}

TEST_F(Shell, WorkAskedForDuringOtherWorkFollowsItAndLosesNothing)
{
    open();
    const auto switchOff = [this](const char* baseline, auto&& meanwhile) {
        return context.jobs.await([=](auto& edited) {
            meanwhile();
            return edited.SetBaselineUse(baseline, false);
        });
    };
    std::atomic<bool> isAsked = false;
    std::string second = "never ran";
    QTimer::singleShot(0, &window, [&] {
        isAsked = true;
        isAsked.notify_all();
        second = switchOff("P4-P1", [] {});
    });
    EXPECT_EQ(switchOff("P1-P2", [&] { isAsked.wait(false); }), "");
    EXPECT_EQ(second, "");
    EXPECT_FALSE(state.isBusy());
    EXPECT_FALSE(state.findBaseline("P1-P2")->enabled);
    EXPECT_FALSE(state.findBaseline("P4-P1")->enabled);
}

TEST_F(Shell, ClosingRunsTheCompletionBeforeTheQuestion)
{
    open();
    context.jobs.start({}, runUntilCanceled, [&](const Answer&) {
        EXPECT_EQ(controller.SetBaselineUse("P1-P2", false), "");
    });
    answers.answer(QMessageBox::Cancel);
    EXPECT_FALSE(window.close());
    EXPECT_EQ(answers.lastBox().text, "当前工程有未保存的修改，是否保存？");
    EXPECT_FALSE(state.isBusy());
}

struct CountingPage : GnssPage {
    using GnssPage::GnssPage;
    void refresh() override { fills += state().isRefreshing(); }
    void showSelection(SelectionOrigin) override { shownKey = selection().key(); }

    int fills = 0;
    QString shownKey;
};

TEST_F(Shell, OnlyTheCurrentPageIsFilledAndOthersCatchUp)
{
    open();
    GnssPageHost host(state, selection);
    GnssContext own{window,
                    state,
                    selection,
                    context.jobs,
                    context.ribbon,
                    host,
                    context.statusBar,
                    context.requests,
                    context.controllers};
    auto& report = own.addPage<CountingPage>(GnssPageId::Report);
    auto& baselines = own.addPage<CountingPage>(GnssPageId::Baselines);
    auto& stations = own.addPage<CountingPage>(GnssPageId::Stations);
    EXPECT_EQ(host.tabText(0) + host.tabText(1) + host.tabText(2), "站点基线平差报告");

    state.refresh();
    state.refresh();
    selection.selectItem("P2", false);
    EXPECT_EQ(report.fills, 2);
    EXPECT_EQ(baselines.fills + stations.fills, 0);

    host.tabBar()->moveTab(0, 2);
    for (const auto page : {GnssPageId::Stations, GnssPageId::Report, GnssPageId::Stations}) {
        host.showPage(page);
        EXPECT_EQ(host.propertyArea()->isHidden(), page == GnssPageId::Report);
    }
    EXPECT_EQ(stations.fills, 1);
    EXPECT_EQ(stations.shownKey, "P2");
    EXPECT_EQ(baselines.fills, 0);
}

TEST_F(Shell, AResultSelectorSaysWhenItsModeHasNone)
{
    open();
    adjust(AdjustmentMode::Free);
    const GnssResultSelector selector(state, ResultView::Quality);
    selectEntry(selector, "成果类型", "二维约束");
    EXPECT_TRUE(showsText(selector, "尚无当前有效成果，请计算"));
}

TEST_F(Shell, StandardMenuEntriesGetIcons)
{
    QMenu menu(&window);
    const QAction* copy = menu.addAction("复制(&C)\tCtrl+C");
    const QAction* other = menu.addAction("别的");
    const QAction* mark = menu.addMenu("插入Unicode控制字符")->addAction("LRM");
    menu.ensurePolished();
    EXPECT_EQ(copy->icon().cacheKey(), GnssIcon("menu-copy").cacheKey());
    EXPECT_EQ(mark->icon().cacheKey(), GnssIcon("menu-symbol").cacheKey());
    EXPECT_TRUE(other->icon().isNull());
}

TEST_F(Shell, HelpAndLogOpenWithoutAProject)
{
    answers.inDialog([](QDialog& help) { EXPECT_TRUE(showsText(help, "GB/T 18314—2024")); });
    trigger(window, "gnssHelp");
    state.appendLog("一\n二");
    EXPECT_FALSE(showsText(window, "] 一 二"));
    trigger(window, "操作日志");
    EXPECT_TRUE(showsText(window, "] 一 二"));
}

} // namespace
