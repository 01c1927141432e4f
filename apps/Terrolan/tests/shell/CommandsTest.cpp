#include "ModalAnswers.h"
#include "StandInProgram.h"
#include "shell/ShellTest.h"

#include <QMenu>
#include <QToolButton>

using namespace Terrolan;
using namespace JqTest;
using enum ViewKind;
using testing::ElementsAre;
using testing::HasSubstr;

using Commands = ShellTest;

TEST_F(Commands, EveryCommandHasAPlaceAndAnIcon)
{
    for (int key = 0; key <= int(Command::Update); ++key) {
        const QAction& action = context().commands.action(Command(key));
        EXPECT_FALSE(action.icon().pixmap(32).isNull()) << action.text().toStdString();
    }
    for (const auto* button : context().window.menuWidget()->findChildren<QToolButton*>())
        EXPECT_TRUE(!button->defaultAction() || !button->icon().pixmap(32).isNull())
            << button->text().toStdString();
}

TEST_F(Commands, ADarkMenuHasDarkBoxes)
{
    const QAction& item = *action(context().window, "矢量底图");
    auto& menu = dynamic_cast<QMenu&>(*item.parent());
    menu.setPalette(QPalette(Qt::black));
    emit menu.aboutToShow();
    const QImage box = item.icon().pixmap(16).toImage();
    EXPECT_LT(box.pixelColor(box.rect().center()).lightness(), 128);
}

TEST_F(Commands, BindingEnablesACommandOnAllItsPagesAndItsMenu)
{
    const QWidget& root = context().window;
    EXPECT_FALSE(action(root, "坐标转换")->isEnabled());
    EXPECT_FALSE(action(root, "点云合并")->isEnabled());
    EXPECT_FALSE(action(root, "KML")->isEnabled());
    int runs = 0;
    context().commands.bind(Command::CoordinateTransform, [&] { ++runs; });
    context().commands.bind(Command::ChooseMergeDirectory, [&] { runs += 10; });
    for (const char* text : {"坐标设置转换", "坐标转换", "点云合并", "选择目录并识别"})
        trigger(root, text);
    EXPECT_EQ(runs, 22);
}

TEST_F(Commands, TheirTipsCoverAStatusOnlyForAWhile)
{
    context().messages.showStatus("已加载");
    QStatusTipEvent entered("显示或隐藏日志输出"), left{QString()};
    QCoreApplication::sendEvent(&context().window, &entered);
    EXPECT_EQ(status(), "显示或隐藏日志输出");
    QCoreApplication::sendEvent(&context().window, &left);
    EXPECT_EQ(status(), "已加载");
}

TEST_F(Commands, MainButtonsLoadIntoTheViewInUse)
{
    std::vector<Command> ran;
    for (const Command item :
         {Command::LoadKmlToGlobe, Command::LoadKmlToPlanar, Command::LoadKmlToProjected,
          Command::LoadPointCloudToPlanar, Command::LoadPointCloudToProjected})
        context().commands.bind(item, [&, item] { ran.push_back(item); });
    const auto runBoth = [&] {
        ran.clear();
        run(Command::LoadKml);
        run(Command::LoadPointCloud);
        return ran;
    };
    context().views.setCurrentView(Projected);
    EXPECT_THAT(runBoth(),
                ElementsAre(Command::LoadKmlToProjected, Command::LoadPointCloudToProjected));
    context().views.setCurrentView(Globe);
    EXPECT_THAT(runBoth(), ElementsAre(Command::LoadKmlToGlobe));
    EXPECT_EQ(status(), "三维地球不支持点云加载，请从下拉菜单指定平面或投影三维视图");
    context().views.enterDualView();
    EXPECT_THAT(runBoth(), ElementsAre(Command::LoadPointCloudToPlanar));
    click(Projected, {5, 5});
    EXPECT_THAT(runBoth(), ElementsAre(Command::LoadPointCloudToProjected));
    EXPECT_EQ(status(), "当前为组合视图，请从 KML 下拉菜单明确选择目标视图");
}

TEST_F(Commands, OnlineItemsReportOnlyTheUsersChoice)
{
    QStringList switched;
    context().commands.bindOnlineLayers(
        [&](const QString& key, bool on) { switched << key + (on ? " on" : " off"); });
    context().commands.setOnlineLayerState("tianditu_img", true, true);
    trigger(context().window, "影像底图");
    ASSERT_TRUE(waitUntil([&] { return !switched.isEmpty(); }));
    EXPECT_THAT(switched, ElementsAre("tianditu_img off"));
    EXPECT_FALSE(action(context().window, "全球境界")->isEnabled());

    trigger(context().window, "地形图");
    EXPECT_THAT(log(), HasSubstr("执行菜单项：Google / 地形图"));
}

TEST_F(Commands, StartTheConvertersBesideTheProgram)
{
    const StandInProgram exporter(home.path("Sarvelt.exe"));
    run(Command::ExportOsgb);
    EXPECT_THAT(exporter.takeCall().arguments, ElementsAre("--page=export"));
    EXPECT_EQ(status(), "已打开独立 OSGB 成果导出工具");

    const ModalAnswers answers;
    run(Command::ConvertDom);
    EXPECT_EQ(answers.lastBox().text, "未找到独立工具：" + home.path("Drusket.exe"));
}

TEST_F(Commands, ALoadDialogWatchesUntilItIsCompleted)
{
    Messages& messages = context().messages;
    EXPECT_FALSE(messages.createTiffLoadProgress("加载", "a.jdom"));
    const LoadDialog dialog = messages.createTiffLoadProgress("加载", "a.TIF");
    int checks = 0;
    messages.watchFirstScreen(dialog, "正在读取", [&] {
        if (++checks == 2)
            messages.completeLoadProgress(dialog, "完成");
    });
    ASSERT_TRUE(waitUntil([&] { return !dialog; }));
    EXPECT_EQ(checks, 2);
    EXPECT_EQ(status(), "完成");
}
