#include "RibbonBar.h"
#include "RibbonGroup.h"
#include "RibbonPage.h"
#include "RibbonWindow.h"

#include <QApplication>
#include <QSignalSpy>
#include <QToolButton>
#include <gtest/gtest.h>

using namespace QxRibbon;

TEST(Ribbon, TwoSmallButtonsShareAColumnAndALargeOneStartsAnew)
{
    RibbonWindow window;
    auto* group = window.ribbonBar()->addPage("页")->addGroup("组");
    QList<QAction*> actions;
    for (const auto size : {RibbonGroup::Small, RibbonGroup::Medium, RibbonGroup::Small,
                            RibbonGroup::Large, RibbonGroup::Small}) {
        actions << new QAction("命令", &window);
        group->addCommand(actions.last(), size);
    }
    window.show();
    const auto place = [&](int i) { return group->buttonFor(actions[i])->geometry(); };

    EXPECT_EQ(place(1).left(), place(0).left());
    EXPECT_GT(place(1).top(), place(0).bottom());
    for (int i = 2; i < 5; ++i) {
        EXPECT_GT(place(i).left(), place(i - 1).right()) << i;
        EXPECT_LT(place(i).top(), place(1).top()) << i;
    }
    EXPECT_GE(place(3).bottom(), place(1).bottom());
    EXPECT_EQ(group->buttonFor(new QAction(&window)), nullptr);
}

TEST(Ribbon, ANarrowWindowCutsThePageInsteadOfSqueezingButtons)
{
    RibbonWindow window;
    auto* page = window.ribbonBar()->addPage("页");
    QToolButton* last = nullptr;
    for (int i = 0; i < 20; ++i)
        last = page->addGroup("组")->addCommand(new QAction("命令", &window), RibbonGroup::Large);
    window.resize(300, 300);
    window.show();
    last->defaultAction()->setText("一个后来变长了的命令名称");
    for (int level = 0; level < 4; ++level) // a new size climbs one parent a round
        QApplication::processEvents();

    EXPECT_EQ(window.width(), 300);
    EXPECT_GE(last->width(), last->sizeHint().width());
}

TEST(Ribbon, ThePageTurnsAlsoWhileSignalsAreBlocked)
{
    RibbonBar bar;
    auto* first = bar.addPage("一");
    auto* second = bar.addPage("二");
    const QSignalSpy changes(&bar, &RibbonBar::currentPageChanged);
    bar.setCurrentIndex(1);
    EXPECT_TRUE(second->isVisibleTo(&bar));

    bar.blockSignals(true);
    bar.setCurrentIndex(0);
    EXPECT_TRUE(first->isVisibleTo(&bar));
    ASSERT_EQ(changes.size(), 1);
    EXPECT_EQ(changes[0][0].toInt(), 1);
}
