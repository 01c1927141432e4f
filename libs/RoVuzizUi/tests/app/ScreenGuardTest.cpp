#include "app/ScreenGuard.h"

#include <QApplication>
#include <QDialog>

#include <gtest/gtest.h>

TEST(ScreenGuard, ADialogOpensNoLargerThanItsScreen)
{
    RoVuzizUi::ScreenGuard guard;
    qApp->installEventFilter(&guard);
    QDialog dialog;
    dialog.setMinimumSize(100, 5000);
    dialog.resize(300, 5000);
    dialog.show();
    EXPECT_EQ(dialog.size(), QSize(300, RoVuzizUi::RoomOnScreen(dialog).height()));
}
