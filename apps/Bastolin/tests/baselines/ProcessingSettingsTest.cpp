#include "BaselineFixture.h"
#include "baselines/GnssProcessingSettingsDialog.h"

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QLineEdit>

using namespace DuVazuVa;
using namespace JqTest;
using JqDomain::Gnss::ProcessingSettings;

namespace {

using SettingsDialog = BaselineFixture;

TEST_F(SettingsDialog, SavingWithoutAChangeOutdatesNothing)
{
    openFiles({StaticFile("A", 0.25), StaticFile("B")}, true);
    ASSERT_TRUE(task(0).current);
    for (const auto scope : {SettingsScope::Current, SettingsScope::Selected, SettingsScope::All}) {
        GnssProcessingSettingsDialog dialog(&window, state, taskId(0), {taskId(0)}, scope);
        EXPECT_EQ(editor<QLineEdit>(dialog, "开始时间 (UTC)")->text(),
                  scope == SettingsScope::All ? "" : "2024-05-01 08:07:30");
        press(dialog, "恢复默认");
        press(dialog, "保存");
        EXPECT_EQ(dialog.result(), QDialog::Accepted);
        EXPECT_TRUE(task(0).current);
    }
}

TEST_F(SettingsDialog, WritesWhatWasChangedAndKeepsTheTextOfTheRest)
{
    openFiles();
    ProcessingSettings before;
    before.options["pos2-slipthres"] = "0.123456";
    before.options["static-frequency"] = "lc";
    ASSERT_EQ(controller.SaveProcessingSettings({}, before, true), "");

    GnssProcessingSettingsDialog dialog(&window, state, {}, {taskId(2), "gone", taskId(0)},
                                        SettingsScope::Selected);
    selectEntry(dialog, "基线解算引擎", "自研库");
    selectEntry(dialog, "静态解算方式", "自动");
    selectEntry(dialog, "电离层", "无电离层组合");
    editor<QDoubleSpinBox>(dialog, "截止高度角 (°)")->setValue(12.5);
    press(dialog, "GLONASS");
    press(dialog, "Galileo");
    auto* start = editor<QLineEdit>(dialog, "开始时间 (UTC)");
    start->setText("abc");
    press(dialog, "保存");
    EXPECT_EQ(answers.lastBox().title, "处理时段");
    EXPECT_FALSE(task(0).hasOwnSettings);
    start->setText(" 2024-05-01 08:17:30 ");
    press(dialog, "保存");

    ProcessingSettings expected = before;
    expected.options.erase("static-frequency");
    expected.options["ppk-engine"] = "native";
    expected.options["pos1-ionoopt"] = "3";
    expected.options["pos1-elmask"] = "12.5";
    expected.options["pos1-navsys"] = "33";
    expected.startGps = SessionStart + 600;
    EXPECT_EQ(task(0).processingSettings, expected);
    EXPECT_EQ(task(2).processingSettings, expected);
    EXPECT_FALSE(task(1).hasOwnSettings);
    EXPECT_EQ(state.project().processingSettings, before);
}

TEST_F(SettingsDialog, AnotherScopeDiscardsTheEditsAndNeedsATask)
{
    openFiles();
    answers.inDialog([](QDialog& dialog) {
        auto* mask = editor<QDoubleSpinBox>(dialog, "截止高度角 (°)");
        mask->setValue(30);
        selectEntry(dialog, "作用范围", "选中（0 条）");
        EXPECT_EQ(mask->value(), 15);
        EXPECT_FALSE(button(dialog, "保存")->isEnabled());
    });
    run("gnssBaselineProcessingSettings");
}

} // namespace
