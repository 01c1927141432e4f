#include "forms/BehindProgress.h"

#include "DialogDriver.h"

#include <QApplication>
#include <QProgressBar>
#include <QTimer>
#include <gtest/gtest.h>

using namespace RoVuzizUi;
using namespace JqTest;

TEST(BehindProgress, LongWorkShowsHowFarItIsAndCanBeCancelled)
{
    QWidget window;
    int seen = 0;
    QTimer user;
    QObject::connect(&user, &QTimer::timeout, [&] {
        QWidget* dialog = QApplication::activeModalWidget();
        if (dialog && (seen = dialog->findChild<QProgressBar*>()->value()) == 40)
            press(*dialog, "取消");
    });
    user.start(1);
    EXPECT_FALSE(RunBehindProgress(&window, "", [](const auto& progress, const auto& canceled) {
        progress(40, "");
        while (true)
            JqShared::ThrowIfCanceled(canceled);
    }));
    EXPECT_EQ(seen, 40);
    EXPECT_FALSE(QApplication::activeModalWidget());
}

TEST(BehindProgress, AFailureReachesTheCaller)
{
    QWidget window;
    EXPECT_TRUE(RunBehindProgress(&window, "", [](const auto&, const auto&) {}));
    EXPECT_THROW(
        (void)RunBehindProgress(&window, "",
                                [](const auto&, const auto&) { throw std::invalid_argument(""); }),
        std::invalid_argument);
}
