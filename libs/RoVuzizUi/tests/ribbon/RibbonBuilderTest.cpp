#include "ribbon/RibbonBuilder.h"

#include "DialogDriver.h"

#include <QTest>
#include <gtest/gtest.h>

using namespace RoVuzizUi;

TEST(RibbonBuilder, TablesJoinTheirPageAndGroup)
{
    QxRibbon::RibbonWindow window;
    RibbonBuilder ribbon(&window);
    std::string ran;
    ribbon.add("工程", "文件", {{"open", "打开", {}, [&] { ran += "open "; }}});
    ribbon.add("帮助", "帮助", {{"help", "说明", {}, [&] { ran += "help "; }}});
    ribbon.add("工程", "文件", {{"save", "保存", {}, [&] { ran += "save "; }}});

    for (const char* name : {"open", "save", "help"})
        JqTest::trigger(window, name);

    EXPECT_EQ(ran, "open save help ");
    ASSERT_EQ(window.ribbonBar()->pages().size(), 2);
    EXPECT_EQ(window.ribbonBar()->pages()[0]->groups().size(), 1);
}

TEST(RibbonBuilder, AShortcutWorksWhileAnotherPageIsInFront)
{
    QxRibbon::RibbonWindow window;
    RibbonBuilder ribbon(&window);
    int runs = 0;
    ribbon.page("视图");
    ribbon.add("工程", "文件",
               {{.text = "保存", .run = [&] { ++runs; }, .shortcut = QKeySequence::Save}});
    window.show();
    ASSERT_TRUE(JqTest::waitUntil([&] { return window.isActiveWindow(); }));

    QTest::keyClick(&window, Qt::Key_S, Qt::ControlModifier);

    EXPECT_EQ(runs, 1);
}
