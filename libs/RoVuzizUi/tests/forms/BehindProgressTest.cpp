#include "forms/BehindProgress.h"

#include "DialogDriver.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QProgressBar>
#include <QProgressDialog>
#include <QTimer>
#include <gtest/gtest.h>

#include <thread>

using namespace RoVuzizUi;
using namespace JqTest;

namespace {

void WorkUntilCancelled(const JqShared::ProgressCallback& progress,
                        const JqShared::CancelCallback& canceled)
{
    progress(40, "");
    while (!canceled())
        std::this_thread::yield();
}

} // namespace

TEST(BehindProgress, LongWorkShowsHowFarItIsAndCanBeCancelled)
{
    QWidget window;
    int seen = 0;
    QTimer user;
    QObject::connect(&user, &QTimer::timeout, [&] {
        const auto* dialog = window.findChild<QProgressDialog*>();
        if (dialog->isVisible() && (seen = dialog->findChild<QProgressBar*>()->value()) == 40)
            press(*dialog, "取消");
    });
    user.start(1);
    EXPECT_FALSE(RunBehindProgress(&window, "正在核对", WorkUntilCancelled));
    EXPECT_EQ(seen, 40);
}

TEST(BehindProgress, TheWindowTakesNoInputButCanBeClosed)
{
    for (const Qt::WindowModality modality : {Qt::NonModal, Qt::ApplicationModal}) {
        QWidget window;
        window.setWindowModality(modality);
        QLineEdit field(&window);
        window.show();
        field.setFocus();
        QTimer::singleShot(0, [&] {
            QKeyEvent key(QEvent::KeyPress, Qt::Key_1, {}, "1");
            QCoreApplication::sendEvent(&field, &key);
            window.close();
        });
        EXPECT_FALSE(RunBehindProgress(&field, "", WorkUntilCancelled));
        EXPECT_EQ(field.text(), "");
        EXPECT_FALSE(window.isVisible());
    }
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
