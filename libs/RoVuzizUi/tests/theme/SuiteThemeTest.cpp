#include "theme/SuiteTheme.h"

#include "DialogDriver.h"
#include "TestFiles.h"
#include "forms/Layouts.h"
#include "ribbon/RibbonBuilder.h"
#include "theme/RibbonTheme.h"
#include "theme/ThemeColors.h"

#include <QDialog>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QTabWidget>
#include <QTableWidget>
#include <gtest/gtest.h>

using namespace RoVuzizUi;
using namespace JqTest;

namespace {

struct ThemedWindow : QxRibbon::RibbonWindow {
    ThemedWindow()
    {
        ApplyRibbonLightPalette(this);
        theme = AddSuiteThemeGroup(this, ribbonBar()->addPage("视图"));
        show();
    }
    SuiteTheme* theme;
};

QString colorOf(const QWidget* widget, QPalette::ColorRole role)
{
    return widget->palette().color(role).name();
}

} // namespace

TEST(DarkStyleSheet, AColourTurnsByWhatItIsUsedFor)
{
    const std::pair<const char*, const char*> cases[] = {
        {"a{background: WHITE;color:white}", "a{background: #202020;color:white}"},
        {"a{background-color:#163A63;color:#163a63}", "a{background-color:#181818;color:#e6e6e6}"},
        {"color:#2563eb;border-color:#2563eb", "color:#409eff;border-color:#245b91"},
        {"color:#123456;background:#f3f7fc80", "color:#123456;background:#f3f7fc80"},
    };
    for (const auto& [light, dark] : cases)
        EXPECT_EQ(DarkStyleSheet(light), dark);
}

TEST(SuiteTheme, OnlyTheUsersChoiceIsStored)
{
    trigger(ThemedWindow(), "深色");

    ThemedWindow second;
    EXPECT_TRUE(action(second, "suiteDarkThemeAction")->isChecked());
    second.theme->setDarkTheme(false, false);
    EXPECT_TRUE(action(second, "suiteLightThemeAction")->isChecked());

    EXPECT_TRUE(ThemedWindow().theme->isDark());
}

TEST(SuiteTheme, TabsMayBeFilledBeforeTheyArePlaced)
{
    const ThemedWindow window;
    QTabWidget tabs;
    tabs.addTab(new QLabel, "a");
    EXPECT_EQ(tabs.count(), 1);
}

TEST(SuiteTheme, WidgetsMadeInTheDarkFindTheirWayToLight)
{
    ThemedWindow window;
    window.theme->setDarkTheme(false, false);
    const QString lightSheet = window.styleSheet();
    window.theme->setDarkTheme(true, false);
    auto* edit = new QLineEdit;
    auto* label = new QLabel;
    auto* table = new QTableWidget(2, 2);
    QDialog dialog(&window);
    dialog.setLayout(Column({edit, label, table}));
    dialog.show();
    label->setStyleSheet("color:#163a63");
    QLineEdit stranger;
    stranger.show();

    EXPECT_EQ(colorOf(edit, QPalette::Base), "#202020");
    EXPECT_EQ(label->styleSheet(), "color:#e6e6e6");
    EXPECT_NE(colorOf(&stranger, QPalette::Base), "#202020");

    window.theme->setDarkTheme(false, false);
    EXPECT_EQ(colorOf(edit, QPalette::Base), "#ffffff");
    EXPECT_EQ(colorOf(edit, QPalette::Text), "#1e293b");
    EXPECT_EQ(colorOf(table->horizontalHeader(), QPalette::Button), "#ffffff");
    EXPECT_EQ(label->styleSheet(), "color:#163a63");
    EXPECT_EQ(window.styleSheet(), lightSheet);
    EXPECT_EQ(colorOf(window.findChild<QxRibbon::RibbonGroup*>(), QPalette::Mid), "#d7e2ef");
}
